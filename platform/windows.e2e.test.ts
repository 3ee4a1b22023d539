import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { next, PLACE, type RealPlatform, startRealPlatform } from './testing/realPlatform.ts';
import type { DesktopWindow } from './types.ts';

let real: RealPlatform;
beforeAll(async () => {
  real = await startRealPlatform();
});
afterAll(() => real.close());

const xdotool = (...args: (string | number)[]) =>
  execFileSync('xdotool', args.map(String), { encoding: 'utf8' }).trim();
const focusedTitle = () => xdotool('getwindowfocus', 'getwindowname');
const seenByPage = (window: DesktopWindow) =>
  window.run('({ x: screenX, y: screenY, width: innerWidth, height: innerHeight })');
const visibility = (window: DesktopWindow) => window.run('document.visibilityState');

test('a frameless window stands exactly where it was asked to, with the keyboard in its page', async () => {
  const window = await real.open('<input autofocus>', { title: 'Exact' });
  expect(await seenByPage(window)).toEqual(PLACE);
  expect(window.bounds).toEqual(PLACE);
  await vi.waitFor(() => expect(focusedTitle()).toBe('Exact'));
  xdotool('type', 'typed');
  await vi.waitFor(async () => expect(await window.run('document.querySelector("input").value')).toBe('typed'));
  window.destroy();
});

test('a hidden page knows that it is hidden, keeps its pace, and is back with the focus', async () => {
  const window = await real.open('<script>ticks = 0; setInterval(() => ticks++, 20)</script>');
  window.hide();
  await vi.waitFor(async () => expect(await visibility(window)).toBe('hidden'));
  const [before, after] = (await window.run(
    'new Promise((done) => { const before = ticks; setTimeout(() => done([before, ticks]), 600) })',
  )) as [number, number];
  expect(after - before).toBeGreaterThan(20);

  window.show();
  await vi.waitFor(async () =>
    expect(await window.run('[document.visibilityState, document.hasFocus()]')).toEqual(['visible', true]),
  );
  window.destroy();
});
