import type { MessageChannel, RequestChannel } from '../contract/index.ts';
import type { BridgeHost, DesktopWindow } from '../platform/types.ts';
import type { Log, PageHandlers } from './services.ts';

type Channel = RequestChannel | MessageChannel;
type AnsweredBy<Feature> = Feature extends { handlers: infer Kinds }
  ? { [K in keyof Kinds]: keyof Kinds[K] }[keyof Kinds]
  : never;
type Complaints<Feature> = `nobody answers ${Exclude<Channel, AnsweredBy<Feature>>}`;

/** A handler as it is called: with unchecked arguments from a page. */
type Handler = (from: DesktopWindow, ...args: unknown[]) => unknown;

/**
 * Dispatches messages from pages to their handlers. A channel without a handler is a type error, reported as a missing
 * property such as "nobody answers get-port".
 */
export function createPageDispatch<Feature extends { readonly handlers: PageHandlers }>(
  log: Log,
  features: readonly Feature[] & Record<Complaints<Feature>, never>,
): Pick<BridgeHost, 'request' | 'message'> {
  const requests = joinHandlers(features.map(({ handlers }) => handlers.requests));
  const messages = joinHandlers(features.map(({ handlers }) => handlers.messages));
  return {
    async request(from, channel, args) {
      const handler = requests.get(channel);
      if (!handler) throw new Error(`This version of Orvex Client cannot answer "${channel}".`);
      return handler(from, ...args);
    },
    message(from, channel, args) {
      try {
        messages.get(channel)?.(from, ...args);
      } catch (error) {
        log.devError(`${channel} failed:`, error);
      }
    },
  };
}

export function joinHandlers(parts: readonly (object | undefined)[]): Map<string, Handler> {
  const joined = new Map<string, Handler>();
  for (const [channel, handler] of parts.flatMap((part) => Object.entries(part ?? {}))) {
    if (joined.has(channel)) throw new Error(`Two features of the host answer "${channel}".`);
    joined.set(channel, handler);
  }
  return joined;
}
