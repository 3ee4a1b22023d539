import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { acceptWebSocket, type WebSocketConnection } from './webSocket.ts';

/**
 * Where the bridges of all pages connect. Any program on this computer can reach the port, so a connection
 * shows a pass that the page made up and announced through the browser; each is good for one connection.
 */
export interface BridgeServer {
  readonly port: number;
  /** Hands over the connection that shows this pass. */
  expect(pass: string, connected: (connection: WebSocketConnection) => void): void;
  close(): void;
}

/** How long a connection may be ahead of its announcement, or the other way round. */
const MEETING_MS = 5000;

export async function startBridgeServer(): Promise<BridgeServer> {
  /** Each pass with the side that came first; the other one takes it from here. */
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
    // A server's socket stays half open otherwise.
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
