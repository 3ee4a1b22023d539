import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { LongList } from './LongList.tsx';

afterEach(cleanup);

test('only the rows near the visible part are rendered, and the one that has the focus', () => {
  /** Tells a block whether it is near the visible part. */
  const tell = new Map<Element, (isIntersecting: boolean) => void>();
  class FakeObserver {
    callback: (entries: object[]) => void;
    constructor(callback: (entries: object[]) => void) {
      this.callback = callback;
    }
    observe(target: Element) {
      tell.set(target, (isIntersecting) =>
        this.callback([{ target, isIntersecting, boundingClientRect: { height: 800 } }]),
      );
    }
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', FakeObserver);
  let items = Array.from({ length: 45 }, (_, at) => `row ${at}`);
  const list = (wantedKey?: string) => (
    <LongList items={items} keyOf={(item) => item} wantedKey={wantedKey ?? null}>
      {(item) => <button type="button">{item}</button>}
    </LongList>
  );
  const view = render(list());
  const rows = () => screen.getAllByRole('listitem').map((row) => Number(row.getAttribute('aria-posinset')));
  const [first, second, third] = [...tell];
  if (!first || !second || !third) throw new Error('There are three blocks.');
  const blocks = () => [...new Set(rows().map((row) => Math.ceil(row / 20)))];

  expect([blocks(), screen.getAllByRole('listitem')[0]?.getAttribute('aria-setsize')]).toEqual([[1], '45']);
  act(() => first[1](true));
  expect(third[0]).toHaveProperty('style.height', '200px');

  screen.getByText('row 3').focus();
  act(() => [first[1](false), second[1](true)]);
  expect(blocks()).toEqual([1, 2]);
  act(() => screen.getByText('row 25').focus());
  expect(blocks()).toEqual([2]);
  view.rerender(list('row 44'));
  expect(blocks()).toEqual([2, 3]);

  // A row that moves to another place keeps the focus.
  const last = screen.getByText('row 39');
  act(() => last.focus());
  items = ['new', ...items];
  view.rerender(list());
  expect(document.activeElement).toBe(last);
  expect(rows()).toContain(41);
});
