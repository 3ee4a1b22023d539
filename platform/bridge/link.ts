import type { BridgeHost, DesktopWindow } from '../types.ts';
import type { Frame, WebSocketConnection } from './webSocket.ts';
import { createUnpacker, pack, type ToHost, type ToPage } from './wire.ts';

/** The host's end of a window's bridge. Each document of the window makes a new connection. */
export interface BridgeLink {
  connect(socket: WebSocketConnection): void;
  /** Throws when the message cannot be serialised. */
  send(message: ToPage): void;
  /** A load has started. The old document gets messages until it is replaced. */
  loading(): void;
  /** The window shows a new document, which has not connected yet. */
  replaced(): void;
  /** The page could not load, or has crashed. */
  gone(): void;
}

type PageState =
  /** The next document gets the messages when it connects. */
  | { phase: 'awaited'; frames: Frame[] }
  | { phase: 'connected'; socket: WebSocketConnection }
  /** Messages are lost until the next load. */
  | { phase: 'gone' };

const awaited = (): PageState => ({ phase: 'awaited', frames: [] });

export function createBridgeLink(host: BridgeHost, from: DesktopWindow): BridgeLink {
  let page = awaited();

  // Asynchronous, so that errors in handlers become rejections and do not affect the connection.
  async function receive(message: ToHost, asking: WebSocketConnection) {
    const answer = (reply: ToPage) => pack(reply).forEach(asking.send);
    if (message[0] === 'message') return host.message(from, message[1], message[2]);
    const [, id, channel, args] = message;
    host
      .request(from, channel, args)
      .then((value) => answer(['answer', id, value]))
      // This includes answers that cannot be serialised, for which the page would otherwise wait forever.
      .catch((error: unknown) => answer(['failure', id, error instanceof Error ? error.message : String(error)]));
  }

  return {
    connect(socket) {
      socket.onMessage(createUnpacker((message) => receive(message as ToHost, socket)));
      socket.onClose(() => {
        if (page.phase === 'connected' && page.socket === socket) page = awaited();
      });
      const waiting = page.phase === 'awaited' ? page.frames : [];
      page = { phase: 'connected', socket };
      waiting.forEach(socket.send);
    },
    send(message) {
      if (page.phase === 'gone') return;
      const frames = pack(message);
      if (page.phase === 'connected') frames.forEach(page.socket.send);
      else page.frames.push(...frames);
    },
    loading() {
      if (page.phase === 'gone') page = awaited();
    },
    replaced() {
      if (page.phase === 'connected') page = awaited();
    },
    gone() {
      page = { phase: 'gone' };
    },
  };
}
