import { createServer, type Socket } from 'node:net';
import { listenPrivately } from '../privateSocket.ts';
import type { Services } from '../services.ts';
import { createFrameReader, type FramePipeHeader } from './framePipe.ts';

/** The socket of a remote session. The backend derives the same path from the session's id. */
export interface FrameSocket {
  readonly path: string;
  readonly connections: ReadonlySet<Socket>;
  close(): void;
}

export interface FrameSocketOptions {
  name: string;
  /** The names of a connection and of the server in the log. */
  stream: string;
  server: string;
  onMessage: (connection: Socket, header: FramePipeHeader, payload: Buffer) => void;
  onClose?: (connection: Socket) => void;
}

/** Null when there is no usable path, which has already been logged. */
export function openFrameSocket(
  { paths, log }: Pick<Services, 'paths' | 'log'>,
  options: FrameSocketOptions,
): FrameSocket | null {
  const { name, stream, server: serverName, onMessage, onClose } = options;
  const path = paths.socketPath(name);
  if (!path) return null;

  const connections = new Set<Socket>();
  const server = createServer((connection) => {
    connections.add(connection);
    const report = (text: string) => log.devError(`${stream}:`, text);
    const read = createFrameReader((header, payload) => {
      try {
        onMessage(connection, header, payload);
      } catch (error) {
        report(`dropped a message: ${(error as Error).message}`);
      }
    }, report);
    connection.on('data', (chunk) => {
      if (!read(chunk)) connection.destroy();
    });
    connection.on('error', (error) => log.devWarn(`${stream} error:`, error));
    connection.on('close', () => {
      connections.delete(connection);
      onClose?.(connection);
    });
  });
  server.on('error', (error) => log.devError(`${serverName} error:`, error));
  listenPrivately(server, path);

  return {
    path,
    connections,
    close() {
      server.close();
      for (const connection of connections) connection.destroy();
    },
  };
}
