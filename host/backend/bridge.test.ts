import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBackendBridge } from './bridge.ts';

/** Does what each request says; `keep` leaves it unanswered until the next one. */
const BACKEND = `
const { createInterface } = require('node:readline');
const { writeFileSync } = require('node:fs');
const kept = [];
createInterface({ input: process.stdin }).on('line', (line) => {
  const request = JSON.parse(line);
  const say = (value) => process.stdout.write(JSON.stringify(value) + '\\n');
  if (request.note) writeFileSync(process.env.NOTE, JSON.stringify(request.note));
  if ('exit' in request) process.exit(request.exit);
  for (const value of request.say ?? []) say(value);
  if (request.keep) return kept.push(request);
  for (const one of [request, ...kept.splice(0)]) say({ requestId: one.requestId, pid: process.pid, echo: one.text });
});
`;

let folder: string;
let bridge: ReturnType<typeof openBridge>;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  folder = mkdtempSync(join(tmpdir(), 'backend-bridge-'));
  mkdirSync(join(folder, 'cnf'));
  writeFileSync(join(folder, 'backend.cjs'), BACKEND);
  bridge = openBridge();
});
afterEach(() => {
  bridge.stop();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

function openBridge() {
  const cnf = join(folder, 'cnf');
  const told: [channel: string, payload: Record<string, unknown>][] = [];
  const startupLog: string[] = [];
  const command = { command: process.execPath, args: [join(folder, 'backend.cjs')], cwd: folder, frozen: true };
  const resolveCommand = vi.fn(() => command);
  const silent = () => {};
  const bridge = createBackendBridge({
    resolveCommand,
    env: { NOTE: join(cnf, 'backend-crash.json') },
    paths: { cnf } as never,
    log: { devLog: silent, devWarn: silent, devError: silent, logStartup: (line) => startupLog.push(line) },
    lifecycle: { isQuitting: false, quit: silent, restart: silent },
    broadcastToRenderer: (channel, payload) => told.push([channel, payload as Record<string, unknown>]),
  });
  return { ...bridge, told, startupLog, command, resolveCommand };
}

test('answers find their requests in any order, and only news without a request goes to the pages', async () => {
  const news = { event: 'Grüße' };
  const first = bridge.sendPythonRequest({ text: 'first', keep: true });
  const second = bridge.sendPythonRequest({
    text: 'second',
    requestId: 77,
    say: [news, { requestId: '1', b: 'late' }],
  });

  expect(await second).toMatchObject({ requestId: 2, echo: 'second' });
  expect(await first).toMatchObject({ requestId: 1, echo: 'first' });
  expect(bridge.told).toEqual([['from-python', news]]);
});

test('a request that times out has the backend replaced', async () => {
  const { pid } = await bridge.sendPythonRequest({});
  const slow = bridge.sendPythonRequest({ keep: true, method: 'POST', path: '/command_vpn' });
  const endless = bridge.sendPythonRequest({ keep: true }, null);
  const outcomes = Promise.allSettled([slow, endless]);
  vi.advanceTimersByTime(120_000);

  expect((await outcomes).map((outcome) => outcome.status === 'rejected' && outcome.reason.message)).toEqual([
    'Python IPC timeout (120000ms)',
    'Python bridge reset before request 3 completed',
  ]);
  expect(bridge.told).toEqual([
    ['python-bridge-reset', { reason: 'timeout on POST /command_vpn', ts: expect.any(Number) }],
  ]);
  expect((await bridge.sendPythonRequest({})).pid).not.toBe(pid);
});

test('a crash is told with the note that the backend left, and the next request starts it again', async () => {
  await bridge.sendPythonRequest({});
  const note = { ts: Date.now() / 1000 - 1.5, error: 'KeyError', request: 'GET /files' };
  await expect(bridge.sendPythonRequest({ exit: 3, note })).rejects.toThrow(
    'Python bridge closed before request 2 completed',
  );

  expect(bridge.told).toEqual([
    ['backend-crashed', { summary: 'KeyError', request: 'GET /files', willRetry: true, ts: expect.any(Number) }],
  ]);
  expect(bridge.startupLog).toEqual([
    'backend exited with code 3 after a crash (KeyError while handling GET /files); the next request starts it again',
  ]);
  expect(await bridge.sendPythonRequest({ text: 'again' })).toMatchObject({ echo: 'again' });
});

test('a quiet end is not told, nor is an old note taken for its reason', async () => {
  const note = { ts: Date.now() / 1000 - 10, error: 'of an earlier backend' };
  await expect(bridge.sendPythonRequest({ exit: 0, note })).rejects.toThrow('closed before request 1');
  expect(bridge.told).toEqual([]);
});

test('a backend that cannot be started is tried again ever later, and at last only when asked', async () => {
  bridge.command.command = join(folder, 'missing');
  const attempts = () => bridge.resolveCommand.mock.calls.length;
  const fail = async (text: string) =>
    expect(bridge.sendPythonRequest({})).rejects.toThrow(`Python bridge reset before request ${text} completed`);

  await fail('1');
  for (const [at, delay] of [1000, 2000, 4000, 8000, 16_000].entries()) {
    vi.advanceTimersByTime(delay - 1);
    expect(attempts()).toBe(at + 1);
    vi.advanceTimersByTime(1);
    expect(attempts()).toBe(at + 2);
    await new Promise(setImmediate);
  }
  vi.advanceTimersByTime(1e6);
  expect(attempts()).toBe(6);
  expect(bridge.told.map(([channel, { willRetry }]) => [channel, willRetry])).toEqual([
    ['python-bridge-reset', undefined],
    ['backend-crashed', false],
  ]);

  await fail('2');
  bridge.command.command = process.execPath;
  expect(await bridge.sendPythonRequest({ text: 'mended' })).toMatchObject({ echo: 'mended' });
});
