/** A page bridge without host and backend, for tests and for development in an ordinary browser. */
import {
  bridgeMembers,
  type DesktopBridge,
  type EndpointRequest,
  type EndpointResponse,
  type MessageChannel,
  type PushChannel,
  type PushPayloads,
  type RequestChannel,
  type RequestShapes,
} from '../../../contract/index.ts';

type Answer = unknown | ((request: EndpointRequest) => unknown);

export interface FakeBridge {
  /** Has to be installed as `desktopBridge`. */
  readonly bridge: DesktopBridge;
  /** Every backend call, in order. */
  readonly calls: EndpointRequest[];
  /** Every one-way message, in order. */
  readonly sent: { channel: string; data: unknown[] }[];
  /** Sets the answer for a backend path. A function may throw, return a promise or return an `EndpointResponse`. */
  backend(path: string, answer: Answer): void;
  /** Sets the handler for a request channel. */
  host<C extends RequestChannel>(
    channel: C,
    handler: (
      ...args: Parameters<RequestShapes[C]>
    ) => ReturnType<RequestShapes[C]> | Promise<ReturnType<RequestShapes[C]>>,
  ): void;
  /** Sends a push to all listeners of the channel. */
  push<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void;
}

/** The backend's answer for a failure. */
export const failed = (status: number, body: unknown): EndpointResponse => ({
  ok: false,
  status,
  headers: {},
  body_type: typeof body === 'string' ? 'text' : 'json',
  body,
});

export function createFakeBridge(): FakeBridge {
  const calls: EndpointRequest[] = [];
  const sent: { channel: string; data: unknown[] }[] = [];
  const answers = new Map<string, Answer>();
  const handlers = new Map<string, (...args: never[]) => unknown>([['get-secret', () => 'test-secret']]);
  const listeners = new Map<string, Set<(payload: never) => void>>();

  const on = (channel: string, callback: (payload: never) => void) => {
    const all = listeners.get(channel) ?? new Set();
    listeners.set(channel, all.add(callback));
    return () => void all.delete(callback);
  };
  const send = (channel: string, ...data: unknown[]) => void sent.push({ channel, data });
  const ask = async (channel: string, ...args: unknown[]) => {
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`The fake bridge has no answer for ${channel}.`);
    return handler(...(args as never[]));
  };

  handlers.set('request-endpoint', async (request: EndpointRequest) => {
    calls.push(request);
    if (!answers.has(request.path)) return failed(404, { error: `No answer for ${request.path}` });
    const answer = answers.get(request.path);
    const body: unknown = await (typeof answer === 'function' ? answer(request) : answer);
    const whole = body !== null && typeof body === 'object' && 'body_type' in body;
    return whole ? body : { ok: true, status: 200, headers: {}, body_type: 'json', body };
  });

  const members = Object.entries(bridgeMembers).map(([name, { kind, channel }]) => {
    if (kind === 'request') return [name, (...args: unknown[]) => ask(channel, ...args)];
    if (kind === 'message') return [name, (...args: unknown[]) => send(channel, ...args)];
    return [name, (callback: (payload: never) => void) => on(channel, callback)];
  });

  return {
    bridge: {
      ...Object.fromEntries(members),
      getPathForFile: (file: { path?: string }) => file?.path ?? '',
      isIpcAvailable: () => true,
      externalLinks: {},
      send: (channel: MessageChannel, ...data: unknown[]) => send(channel, ...data),
      on,
    } as DesktopBridge,
    calls,
    sent,
    backend: (path, answer) => void answers.set(path, answer),
    host: (channel, handler) => void handlers.set(channel, handler),
    push: (channel, payload) => {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload as never);
    },
  };
}
