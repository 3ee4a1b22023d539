import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { acceptWebSocket, type WebSocketConnection } from './webSocket.ts';

/**
 * The server to which the bridges of all pages connect. Since any program on this computer can reach the port, a
 * connection needs a one-time pass, which the page has generated and announced through the browser.
 */
export interface BridgeServer {
  readonly port: number;
  /** Accepts one connection with this pass. */
  expect(pass: string, connected: (connection: WebSocketConnection) => void): void;
  close(): void;
}

/** How long a connection may wait for its announcement, or the other way round. */
const MEETING_MS = 5000;

export async function startBridgeServer(): Promise<BridgeServer> {
  /** Passes for which only one side has arrived yet. */
  const announced = new Map<string, (connection: WebSocketConnection) => void>();
  const early = new Map<string, () => WebSocketConnection>();
  const sockets = new Set<Duplex>();

  const server = createServer((_request, response) => response.writeHead(404).end());
  server.on('upgrade', (request, socket) => {
    const pass = request.headers['sec-websocket-protocol'] ?? '';
    const accept = () => acceptWebSocket(request, socket, pass);
    sockets.add(socket);
    socket.on('close', () => {
      sockets.delete(socket);
      if (early.get(pass) === accept) early.delete(pass);
    });
    socket.on('error', () => socket.destroy());
    // Otherwise the socket would stay half open.
    socket.on('end', () => socket.destroy());

    const connected = announced.get(pass);
    if (connected) {
      announced.delete(pass);
      connected(accept());
      return;
    }
    if (early.has(pass)) {
      socket.destroy();
      return;
    }
    early.set(pass, accept);
    setTimeout(() => early.get(pass) === accept && socket.destroy(), MEETING_MS).unref();
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));

  return {
    port: (server.address() as AddressInfo).port,
    expect(pass, connected) {
      const accept = early.get(pass);
      if (accept) {
        early.delete(pass);
        connected(accept());
        return;
      }
      announced.set(pass, connected);
      setTimeout(() => announced.delete(pass), MEETING_MS).unref();
    },
    close() {
      for (const socket of sockets) socket.destroy();
      server.close();
    },
  };
}
