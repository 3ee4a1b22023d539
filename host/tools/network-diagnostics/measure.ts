/** The measurements of the network diagnostics. They send no more data than necessary. */
import { lookup } from 'node:dns/promises';
import { request } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

const LOOKUP_TIMEOUT_MS = 10_000;
const CONNECT_TIMEOUT_MS = 5000;
const PLAIN_TIMEOUT_MS = 8000;

export interface LookupAnswer {
  ok: boolean;
  /** The answer was that there is no such name. Without any answer, both are false. */
  isMissing: boolean;
  ms: number;
}

/** Looks a name up with the system's resolver. */
export async function lookUp(name: string): Promise<LookupAnswer> {
  const start = performance.now();
  const answer = lookup(name, { all: true }).then(
    (addresses) => (addresses.length > 0 ? 'found' : 'missing'),
    (error: NodeJS.ErrnoException) => (error.code === 'ENOTFOUND' ? 'missing' : 'none'),
  );
  const found = await Promise.race([answer, sleep(LOOKUP_TIMEOUT_MS, 'none', { ref: false })]);
  return { ok: found === 'found', isMissing: found === 'missing', ms: Math.round(performance.now() - start) };
}

/** The time that it takes to connect, in milliseconds; null when that fails. */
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
    // The time for the lookup of the name does not count.
    socket.on('connectionAttempt', () => {
      start = performance.now();
    });
    socket.on('connect', () => settle(Math.round(performance.now() - start)));
    socket.on('error', () => settle(null));
  });
}

/** Returns the response to a plain HTTP request, which may come from somebody in between. */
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
