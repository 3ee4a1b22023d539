import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One end of the DevTools protocol: the browser itself, or one of its pages. */
export interface Session {
  send<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): Promise<Commands[M]['returnType']>;
  /** Sends without waiting for the result, and ignores errors because the page may be gone. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void;
  on<E extends keyof Events>(event: E, listener: (...payload: Events[E]) => void): void;
}

export interface DevTools {
  readonly browser: Session;
  session(id: string): Session;
  /** Removes the listeners of a session that has ended, and rejects its pending commands. */
  forget(id: string): void;
}

interface Reply {
  id: number;
  result?: unknown;
  error?: { message: string };
}
interface Event {
  method: string;
  params: unknown;
  sessionId?: string;
}
type Listener = (payload: unknown) => void;
interface Waiting {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Messages contain what web pages send in forms, and the names of their frames. Longer ones are left out. */
const LONGEST_MESSAGE = 64 * 1024 * 1024;

/** Speaks the DevTools protocol over the browser's own pipe: JSON messages, each ended by a NUL. */
export function connectDevTools(output: Writable, input: Readable): DevTools {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Map<string, Listener[]>>();
  let lastId = 0;
  let message = '';

  input.setEncoding('utf8');
  input.on('data', (chunk: string) => {
    for (const [at, part] of chunk.split('\0').entries()) {
      if (at > 0) {
        if (message.length <= LONGEST_MESSAGE) receive(JSON.parse(message) as Reply | Event);
        message = '';
      }
      if (message.length <= LONGEST_MESSAGE) message += part;
    }
  });
  input.on('close', () => fail(() => true));
  // The end of the browser is detected through its process.
  input.on('error', () => {});
  output.on('error', () => {});

  function receive(message: Reply | Event) {
    if ('method' in message) {
      const heard = listeners.get(message.sessionId ?? '')?.get(message.method) ?? [];
      for (const listener of heard) listener(message.params);
      return;
    }
    const request = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) request?.reject(new Error(message.error.message));
    else request?.resolve(message.result);
  }

  function fail(concerns: (request: Waiting) => boolean) {
    for (const [id, request] of waiting) {
      if (!concerns(request)) continue;
      waiting.delete(id);
      request.reject(new Error('The page is gone.'));
    }
  }

  function session(sessionId?: string): Session {
    const send = (method: string, params?: unknown) =>
      new Promise<unknown>((resolve, reject) => {
        lastId += 1;
        waiting.set(lastId, { sessionId, resolve, reject });
        output.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      });
    return {
      send: send as Session['send'],
      tell(method, ...params) {
        send(method, params[0]).catch(() => {});
      },
      on(event, listener) {
        const key = sessionId ?? '';
        const events = listeners.get(key) ?? new Map<string, Listener[]>();
        listeners.set(key, events.set(event, [...(events.get(event) ?? []), listener as Listener]));
      },
    };
  }

  return {
    browser: session(),
    session,
    forget(id) {
      listeners.delete(id);
      fail((request) => request.sessionId === id);
    },
  };
}
