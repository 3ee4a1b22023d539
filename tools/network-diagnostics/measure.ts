/** What the network diagnostics measure. Nobody is told more than it takes to answer. */
import { lookup } from 'node:dns/promises';
import { request } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

const LOOKUP_TIMEOUT_MS = 10_000;
const CONNECT_TIMEOUT_MS = 5000;
const PLAIN_TIMEOUT_MS = 8000;

/** Asks as every program of this computer does. */
export async function lookUp(name: string): Promise<{ ok: boolean; ms: number }> {
  const start = performance.now();
  const found = lookup(name, { all: true }).then(
    (addresses) => addresses.length > 0,
    () => false,
  );
  const ok = await Promise.race([found, sleep(LOOKUP_TIMEOUT_MS, false, { ref: false })]);
  return { ok, ms: Math.round(performance.now() - start) };
}

/** The milliseconds until a connection stands; null when none does. */
export function connectOnce(host: string, port: number): Promise<number | null> {
  return new Promise((resolve) => {
    let start = performance.now();
    const socket = connect({ host, port });
    const settle = (ms: number | null) => {
      clearTimeout(deadline);
      socket.destroy();
      resolve(ms);
    };
    const deadline = setTimeout(settle, CONNECT_TIMEOUT_MS, null);
    // The name has been looked up by now, which is no part of the way there and back.
    socket.on('connectionAttempt', () => {
      start = performance.now();
    });
    socket.on('connect', () => settle(Math.round(performance.now() - start)));
    socket.on('error', () => settle(null));
  });
}

/** The first answer to a request in clear text; whoever is on the way could have given it. */
export function askPlainly(host: string, port = 80): Promise<{ status: number; location: string }> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(PLAIN_TIMEOUT_MS);
    request({ host, port, method: 'HEAD', path: '/', agent: false, signal })
      .on('response', (response) => {
        response.resume();
        resolve({ status: response.statusCode ?? 0, location: response.headers.location ?? '' });
      })
      .on('error', reject)
      .end();
  });
}
