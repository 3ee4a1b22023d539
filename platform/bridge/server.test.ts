import { request } from 'node:http';
import { connect } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { eventually } from '../testing/eventually.ts';
import { type BridgeServer, startBridgeServer } from './server.ts';

let server: BridgeServer;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  server = await startBridgeServer();
});
afterEach(() => {
  vi.useRealTimers();
  server.close();
});

/** Whether the server accepts a connection with this pass. */
function knock(pass: string): Promise<boolean> {
  return new Promise((resolve) => {
    const headers = { connection: 'upgrade', upgrade: 'websocket', 'sec-websocket-protocol': pass };
    request({ host: '127.0.0.1', port: server.port, headers })
      .on('upgrade', (_response, socket) => {
        socket.destroy();
        resolve(true);
      })
      .on('error', () => resolve(false))
      .end();
  });
}

test('a pass is valid for one connection, whichever side arrives first', async () => {
  const connected = vi.fn();
  server.expect('announced', connected);
  expect(await knock('announced')).toBe(true);

  const early = knock('early');
  await eventually(() => expect(vi.getTimerCount()).toBe(2));
  server.expect('early', connected);
  expect(await early).toBe(true);
  expect(connected).toHaveBeenCalledTimes(2);

  const strangers = [knock('announced'), knock('guessed')];
  await eventually(() => expect(vi.getTimerCount()).toBe(4));
  vi.runAllTimers();
  expect(await Promise.all(strangers)).toEqual([false, false]);
  expect(connected).toHaveBeenCalledTimes(2);
});

test('connections without a valid pass are closed and cause no errors', async () => {
  const ask = (pass: string) => {
    const stranger = connect(server.port, '127.0.0.1');
    stranger.write(`GET / HTTP/1.1\r\nHost: a\r\nConnection: upgrade\r\nUpgrade: websocket\r\n`);
    stranger.write(`Sec-WebSocket-Protocol: ${pass}\r\n\r\n`);
    return { stranger, closed: new Promise((resolve) => stranger.once('close', resolve)) };
  };
  const hasty = ask('one');
  await eventually(() => expect(vi.getTimerCount()).toBe(1));
  hasty.stranger.resetAndDestroy();
  const patient = ask('two');
  await eventually(() => expect(vi.getTimerCount()).toBe(2));
  await ask('two').closed;
  vi.runAllTimers();
  await patient.closed;
});

test('a connection is closed with its page', async () => {
  const closed = vi.fn();
  server.expect('page', (connection) => {
    connection.onMessage(() => {});
    connection.onClose(closed);
  });
  await knock('page');
  await eventually(() => expect(closed).toHaveBeenCalled());
});
