import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { TermFrameMessage } from '../../../../../contract/index.ts';
import { speakEnglish } from '../../../testing/english.ts';
import { createFakeBridge, type FakeBridge } from '../../../testing/fakeBridge.ts';
import { countLines, needsConfirmation } from './paste.ts';
import { createRemoteTerminal, type RemoteTerminal } from './remoteTerminal.ts';

let fake: FakeBridge;
let terminal: RemoteTerminal;
let stop: () => void;
const emulator = { cols: 80, rows: 24, write: vi.fn((_bytes: Uint8Array, drawn: () => void) => drawn()) };

beforeAll(speakEnglish);
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.host('term-subscribe', () => ({ ok: true, delivered: 0 }));
  fake.backend('/term/resize', {});
  fake.backend('/term/input', { status: 'ok' });
  terminal = createRemoteTerminal('s1');
  stop = terminal.start(emulator);
});
afterEach(() => stop());

type Told = TermFrameMessage extends infer M ? (M extends unknown ? Omit<M, 'sessionId'> : never) : never;
const hear = (message: Told, sessionId = 's1') =>
  fake.push('term-frame', { ...message, sessionId } as TermFrameMessage);
const typed = () =>
  fake.calls.filter(({ path }) => path === '/term/input').map(({ json }) => atob((json as { data: string }).data));
const state = () => terminal.getState();

test.each([
  ['a', false, 1],
  ['\r', false, 1],
  ['\x1b\r', false, 1],
  ['ls\r', true, 1],
  ['ls\r\n\npwd', true, 2],
  ['\x1b[200~ls\x1b[201~', false, 1],
  ['\x1b[200~ls\rpwd\r\x1b[201~', true, 2],
])('%j needs a confirmation: %s', (text, asks, lines) => {
  expect([needsConfirmation(text), countLines(text)]).toEqual([asks, lines]);
});

test('a paste and all input after it have to be confirmed, but not the automatic answers', async () => {
  terminal.onInput('ls\rpwd\r');
  terminal.onInput('\x1b[12;5R');
  terminal.onInput('x\r');
  expect(state().pasteLines).toBe(3);
  await vi.waitFor(() => expect(typed()).toEqual(['\x1b[12;5R']));
  terminal.dropPaste();
  terminal.onInput('é');
  terminal.onInput('a\rb');
  terminal.sendPaste();
  expect(state().pasteLines).toBe(0);
  await vi.waitFor(() => expect(typed().slice(1)).toEqual(['\xc3\xa9', 'a\rb']));
});

test('long input is sent in chunks, until one of them fails', async () => {
  fake.backend('/term/input', () => (typed().length < 3 ? { status: 'ok' } : { status: 'full', reason: 'no room' }));
  hear({ type: 'ready', shell: '', cols: 120, rows: 30 });
  terminal.onInput('x'.repeat(60_000));
  terminal.onInput('y');
  await vi.waitFor(() => expect(typed().map(({ length }) => length)).toEqual([16_384, 16_384, 16_384, 1]));
  await vi.waitFor(() => expect(state().inputError).toMatch(/^Not sent — no room/));
  fake.backend('/term/input', { error: 'gone' });
  terminal.onInput('z');
  await vi.waitFor(() => expect(state().inputError).toMatch(/^Not sent — gone/));
});

test('the error says so if a part of the input has arrived', async () => {
  fake.backend('/term/input', () => (typed().length < 3 ? { status: 'ok' } : { error: 'gone' }));
  terminal.onInput('x'.repeat(40_000));
  await vi.waitFor(() => expect(state().inputError).toMatch(/^Only partly sent — gone. About 32768 bytes/));
});

test.each<[Told[], string]>([
  [[{ type: 'exit', code: 0, reason: '' }, { type: 'closed' }], 'The shell exited (code 0).'],
  [[{ type: 'exit', code: null, reason: '' }], 'The shell exited.'],
  [[{ type: 'error', message: 'busy' }, { type: 'closed' }], 'The other computer refused the session: busy'],
  [[{ type: 'error', message: 'busy', local: true }], 'This computer could not start the session: busy'],
  [[{ type: 'closed' }], 'The session has ended.'],
])('after %j, the window shows "%s"', (messages, text) => {
  terminal.onResize({ cols: 70, rows: 20 });
  hear({ type: 'ready', shell: 'bash', cols: 120, rows: 30 });
  expect(state()).toMatchObject({ live: true, overlay: '', cols: 80 });
  expect(fake.calls.map(({ json }) => json)).toEqual([{ session_id: 's1', cols: 80, rows: 24 }]);
  hear({ type: 'closed' }, 'another');
  for (const message of messages) hear(message);
  expect(state()).toMatchObject({ live: false, busy: false, overlay: text });
});

test('the host is told when output was processed', () => {
  hear({ type: 'data', bytes: new Uint8Array([1]) });
  expect(fake.sent).toEqual([{ channel: 'session-frames-taken', data: [{ sessionId: 's1', count: 1 }] }]);
});
