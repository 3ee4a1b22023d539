import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';

/**
 * Where the bridges of all pages connect. Any program on this computer can reach the port, so a connection
 * shows a pass that the page made up and announced through the browser; each is good for one connection.
 */
export interface BridgeServer {
  readonly port: number;
  /** Hands over the connection that shows this pass. */
  expect(pass: string, connected: (socket: WebSocket) => void): void;
  close(): void;
}

/** How long a connection may be ahead of its announcement, and an announcement ahead of its connection. */
const MEETING_MS = 5000;

export async function startBridgeServer(): Promise<BridgeServer> {
  const expected = new Map<string, (socket: WebSocket) => void>();
  const early = new Map<string, () => void>();

  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    maxPayload: 256 * 1024 * 1024,
    verifyClient: ({ req }: { req: IncomingMessage }, decide: (accepted: boolean) => void) => {
      const pass = passOf(req);
      if (expected.has(pass)) return decide(true);
      const late = setTimeout(() => {
        early.delete(pass);
        decide(false);
      }, MEETING_MS);
      early.set(pass, () => {
        clearTimeout(late);
        decide(true);
      });
    },
  });
  await new Promise<void>((resolve, reject) => server.once('listening', resolve).once('error', reject));
  server.on('connection', (socket, request) => {
    const pass = passOf(request);
    const connected = expected.get(pass);
    expected.delete(pass);
    if (connected) connected(socket);
    else socket.terminate();
  });

  return {
    port: (server.address() as AddressInfo).port,
    expect(pass, connected) {
      expected.set(pass, connected);
      setTimeout(() => expected.delete(pass), MEETING_MS).unref();
      early.get(pass)?.();
      early.delete(pass);
    },
    close() {
      for (const socket of server.clients) socket.terminate();
      server.close();
    },
  };
}

function passOf(request: IncomingMessage): string {
  return request.headers['sec-websocket-protocol'] ?? '';
}
