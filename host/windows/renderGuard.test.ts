import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFakePlatform, type FakeWindow } from '../../platform/testing/fakePlatform.ts';
import { attachRendererRecovery } from './renderGuard.ts';
import { isAppRendererUrl, isRendererBundleError, judgeRenderProbe } from './renderVerdict.ts';

const PAGE = 'file:///opt/client/ui/dist/index.html#/boot';

let window: FakeWindow;
let log: string[];

beforeEach(() => {
  vi.useFakeTimers();
  log = [];
  const platform = createFakePlatform();
  platform.createWindow({ url: PAGE, bounds: { width: 500, height: 600 } });
  [window] = platform.windows as [FakeWindow];
  window.page = () => ({ rootChildren: 1 });
  attachRendererRecovery(
    { log: { logStartup: (line) => log.push(line), devLog() {}, devWarn() {}, devError() {} } },
    window,
    () => PAGE,
    'main window',
  );
});
afterEach(() => {
  vi.useRealTimers();
});

const fail = (code = -6, mainFrame = true) =>
  window.emit('load-failed', { code, description: 'ERR_FILE_NOT_FOUND', url: PAGE, mainFrame });
/** Simulates the events of a successful load. */
function finishLoad() {
  window.emit('load-started');
  window.emit('navigated', { url: window.url, mainFrame: true, sameDocument: false });
  window.emit('load-finished');
}
const retries = () => window.loads.length - 1;

test('a page that never loads is retried with increasing delays, then replaced by a visible notice', async () => {
  const waits = [];
  for (let attempt = 1; attempt <= 5; attempt += 1) {
    fail();
    window.emit('load-finished'); // the browser's error page
    const start = performance.now();
    await vi.advanceTimersToNextTimerAsync();
    waits.push(performance.now() - start);
    expect(retries()).toBe(attempt);
  }
  expect(waits).toEqual([1500, 3000, 4500, 6000, 7500]);
  expect(window.visible).toBe(false);

  fail();
  expect(window.url).toMatch(/^data:text\/html/);
  expect(decodeURIComponent(window.url)).toContain('Orvex Client could not load its interface');
  expect(window.visible).toBe(true);

  fail();
  finishLoad();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(retries()).toBe(6);
  expect(log.at(-1)).toBe(
    'main window: giving up after 5 attempts (last: -6 ERR_FILE_NOT_FOUND) - showing the recovery notice',
  );
});

test('aborted loads and failed frames are ignored, and a successful load resets the count', async () => {
  fail(-3);
  fail(-6, false);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(retries()).toBe(0);

  for (let round = 0; round < 8; round += 1) {
    fail();
    await vi.advanceTimersByTimeAsync(1500);
    finishLoad();
  }
  expect(retries()).toBe(8);
  expect(log.at(-1)).toBe('main window: renderer recovered after 1 retry(ies)');
});

test('a page that stays blank is reloaded twice, then replaced', async () => {
  window.page = () => ({ rootChildren: 0 });
  const reloadedAt = [];
  for (let load = 0; load < 2; load += 1) {
    finishLoad();
    const start = performance.now();
    while (window.loads.filter((entry) => entry === 'reload').length === load) await vi.advanceTimersToNextTimerAsync();
    reloadedAt.push(performance.now() - start);
  }
  expect(reloadedAt).toEqual([8000, 10_000]);
  finishLoad();
  await vi.advanceTimersByTimeAsync(6000);
  expect(window.url).toMatch(/^data:/);
});

test('a page whose script failed is reloaded immediately, and rendering resets the count', async () => {
  window.page = () => ({ rootChildren: 0 });
  window.emit('load-started');
  window.emit('navigated', { url: PAGE, mainFrame: true, sameDocument: false });
  window.emit('console', { level: 'error', text: 'Uncaught SyntaxError', source: PAGE, line: 1 });
  window.emit('load-finished');
  window.emit('navigated', { url: `${PAGE}/next`, mainFrame: true, sameDocument: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(log.at(-1)).toContain(
    `the bundle threw: Uncaught SyntaxError (${PAGE}:1)) - reloading in 2000ms, attempt 1/2`,
  );
  await vi.advanceTimersByTimeAsync(2000);
  expect(window.loads.at(-1)).toBe('reload');

  window.page = () => ({ rootChildren: 3 });
  finishLoad();
  await vi.advanceTimersByTimeAsync(1000);
  expect(log.at(-1)).toBe('main window: page rendered after 1 reload(s)');
});

test('a planned reload is cancelled if the page has navigated', async () => {
  window.page = () => ({ rootChildren: -1 });
  finishLoad();
  await vi.advanceTimersByTimeAsync(1000);
  window.page = () => ({ rootChildren: 1 });
  finishLoad();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(window.loads).not.toContain('reload');
});

test.each([
  [{ rootChildren: 2 }, 1000, 'Uncaught x', 'rendered'],
  [{ rootChildren: -1 }, 1000, '', 'reload'],
  [{ rootChildren: 0 }, 5999, '', 'wait'],
  [{ rootChildren: 0 }, 1000, 'Uncaught x', 'reload'],
  [{ rootChildren: 0 }, 6000, '', 'reload'],
  [undefined, 5999, '', 'wait'],
  [undefined, 6000, '', 'unknown'],
  [{ error: 'no document' }, 6000, '', 'unknown'],
])('a probe that returns %j after %i ms (%s): %s', (probe, elapsed, bundleError, verdict) => {
  expect(judgeRenderProbe(probe, elapsed, bundleError)).toBe(verdict);
});

test.each([
  ['error', 'Uncaught TypeError: x', PAGE, true],
  ['error', 'Uncaught (in promise) Error: x', PAGE, false],
  ['warning', 'Uncaught TypeError: x', PAGE, false],
  ['error', 'Uncaught TypeError: x', 'bridge.js', false],
  ['error', 'Failed to load resource', PAGE, false],
])('%s "%s" from %s stopped the bundle: %s', (level, text, source, expected) => {
  expect(isRendererBundleError(level, text, source)).toBe(expected);
});

test('only installed pages are checked', () => {
  expect(isAppRendererUrl('FILE:///C:\\Client\\UI\\dist\\index.html')).toBe(true);
  expect(isAppRendererUrl('http://localhost:5173/ui/dist/')).toBe(false);
  expect(isAppRendererUrl('data:text/html,/ui/dist/')).toBe(false);
});
