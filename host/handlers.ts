import type { MessageChannel, MessageHandlers, RequestChannel, RequestHandlers } from '../contract/index.ts';
import type { BridgeHost, DesktopWindow } from '../platform/types.ts';
import type { Log } from './services.ts';

type OneOf<Known, Chosen extends Known> = Chosen;

/** Channels whose features the host does not have yet. */
type LaterChannel = OneOf<
  RequestChannel | MessageChannel,
  | 'tools-pick-files'
  | 'tools-pick-folder'
  | 'tools-open-file'
  | 'tools-show-in-folder'
  | 'tools-file-crypto-inspect'
  | 'tools-file-crypto-start'
  | 'tools-file-crypto-progress'
  | 'tools-file-crypto-cancel'
  | 'tools-images-to-pdf'
  | 'tools-discard-temp'
  | 'tools-hash-file'
  | 'tools-hash-cancel'
  | 'tools-inspect-tls'
  | 'tools-network-test'
  | 'open-system-settings'
  | 'get-system-settings-targets'
  | 'set-security-reminders'
  | 'zivra-chat'
  | 'zivra-run-capability'
  | 'open-rdp-session'
  | 'close-rdp-session'
  | 'rdp-get-pending-consent'
  | 'term-subscribe'
  | 'oscreen-capture-ready'
  | 'oscreen-capture-source'
  | 'qkd-prompt-response'
  | 'oscreen-capture-message'
>;

/** Everything that pages may ask or tell the host. A channel that nobody answers does not compile. */
export interface AllHandlers {
  requests: Omit<RequestHandlers<DesktopWindow>, LaterChannel>;
  messages: Omit<MessageHandlers<DesktopWindow>, LaterChannel>;
}

/** As they are called: nobody vouches for what a page sends. */
type Handler = (from: DesktopWindow, ...args: unknown[]) => unknown;

/** Leads what comes from a page to its handler. */
export function createPageDispatch(log: Log, handlers: AllHandlers): Pick<BridgeHost, 'request' | 'message'> {
  const requests = new Map(Object.entries(handlers.requests) as [string, Handler][]);
  const messages = new Map(Object.entries(handlers.messages) as [string, Handler][]);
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
