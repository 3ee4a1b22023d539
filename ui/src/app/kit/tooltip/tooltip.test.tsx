import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { installTooltips } from './tooltip.ts';

// The test's browser knows no popovers.
let shown = '';
beforeAll(() => {
  HTMLElement.prototype.showPopover = function () {
    shown = this.textContent;
  };
  HTMLElement.prototype.hidePopover = () => {
    shown = '';
  };
  installTooltips();
});
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const button = (html: string) => {
  const box = document.body.appendChild(document.createElement('p'));
  box.innerHTML = html;
  return box.firstElementChild as HTMLElement;
};
const hover = (element: Element) => element.dispatchEvent(new Event('pointermove', { bubbles: true }));

test('a title shows after a while under the pointer, and the browser never sees it there', () => {
  const pin = button('<button title="Pin"><svg /></button>');
  hover(pin.children[0] as Element);
  vi.advanceTimersByTime(499);
  expect([shown, pin.title]).toEqual(['', '']);
  vi.advanceTimersByTime(1);
  expect(shown).toBe('Pin');

  // The press changes what the button does.
  pin.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  pin.title = 'Unpin';
  hover(pin);
  expect([shown, pin.title]).toEqual(['', '']);
  hover(document.body);
  expect(pin.title).toBe('Unpin');
});

test('a control that comes under a resting pointer says nothing, not even by the browser, until the pointer moves', () => {
  const close = button('<button title="Close"></button>');
  const event = new Event('pointerover', { bubbles: true });
  close.dispatchEvent(Object.assign(event, { movementX: 0, movementY: 0 }));
  vi.advanceTimersByTime(500);
  expect([shown, close.title]).toEqual(['', '']);
  hover(close);
  vi.advanceTimersByTime(500);
  expect(shown).toBe('Close');
});

test('the keyboard gets it at once, but nobody is told what can be read already', () => {
  button('<button title="Copy"><svg /></button>').focus();
  expect(shown).toBe('Copy');
  button('<button title="Tools">Tools</button>').focus();
  expect(shown).toBe('');
});
