import type { BridgeHost, DesktopWindow } from '../types.ts';
import type { Frame, WebSocketConnection } from './webSocket.ts';
import { createUnpacker, pack, type ToHost, type ToPage } from './wire.ts';

/** The host's end of a window's bridge. Each document of the window makes a new connection. */
export interface BridgeLink {
  connect(socket: WebSocketConnection): void;
  /** Throws when the message cannot be serialised. */
  send(message: ToPage): void;
  /** A load has started. Messages now wait for the new document, unless the old one is still connected. */
  loading(): void;
  /** The document is gone. `replaced` means that there is already a new one. */
  left(replaced: boolean): void;
}

export function createBridgeLink(host: BridgeHost, from: DesktopWindow): BridgeLink {
  let socket: WebSocketConnection | null = null;
  let waiting: Frame[] | null = [];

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
    connect(connected) {
      socket = connected;
      connected.onMessage(createUnpacker((message) => receive(message as ToHost, connected)));
      connected.onClose(() => {
        if (socket === connected) socket = null;
      });
      waiting?.forEach(connected.send);
      waiting = [];
    },
    send(message) {
      if (socket) pack(message).forEach(socket.send);
      else waiting?.push(...pack(message));
    },
    loading() {
      waiting ??= [];
    },
    left(replaced) {
      socket = null;
      if (!replaced) waiting = null;
    },
  };
}
