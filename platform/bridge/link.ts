import type { WebSocket } from 'ws';
import type { BridgeHost, DesktopWindow } from '../types.ts';
import { createUnpacker, type Frame, pack, type ToHost, type ToPage } from './wire.ts';

/** The host's end of one window's bridge. Each document of the window connects anew. */
export interface BridgeLink {
  connect(socket: WebSocket): void;
  send(message: ToPage): void;
  /** Whether a document is on its way: what is sent waits for it, unless the old one still listens. */
  expectDocument(coming: boolean): void;
}

export function createBridgeLink(host: BridgeHost, from: DesktopWindow): BridgeLink {
  let socket: WebSocket | null = null;
  let waiting: ToPage[] | null = [];

  function receive(message: ToHost, answer: (reply: ToPage) => void) {
    if (message[0] === 'message') return host.message(from, message[1], message[2]);
    const [, id, channel, args] = message;
    host.request(from, channel, args).then(
      (value) => answer(['answer', id, value]),
      (error: unknown) => answer(['failure', id, error instanceof Error ? error.message : String(error)]),
    );
  }

  return {
    connect(connected) {
      socket = connected;
      const unpack = createUnpacker((message) => receive(message as ToHost, (reply) => transmit(connected, reply)));
      connected.on('message', (data: Buffer<ArrayBuffer>, isBinary) => unpack(isBinary ? data : data.toString()));
      connected.on('close', () => {
        if (socket === connected) socket = null;
      });
      connected.on('error', () => connected.terminate());
      for (const message of waiting ?? []) transmit(connected, message);
      waiting = [];
    },
    send(message) {
      if (socket) transmit(socket, message);
      else waiting?.push(message);
    },
    expectDocument(coming) {
      waiting = coming ? (waiting ?? []) : null;
    },
  };
}

function transmit(socket: WebSocket, message: ToPage) {
  for (const frame of pack(message) as Frame[]) socket.send(frame);
}
