import { chmodSync, rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import type { Services } from '../services.ts';
import { createFrameReader, type FramePipeHeader } from './framePipe.ts';

/** Where the backend connects to for one session; it works out the same name. */
export interface FrameSocket {
  readonly path: string;
  readonly connections: ReadonlySet<Socket>;
  close(): void;
}

export interface FrameSocketOptions {
  name: string;
  /** What the log calls the stream of a connection, and the server. */
  stream: string;
  server: string;
  onMessage: (connection: Socket, header: FramePipeHeader, payload: Buffer) => void;
  onClose?: (connection: Socket) => void;
}

/** Null when there is no path for it, which the log has told then. */
export function openFrameSocket({ paths, log }: Pick<Services, 'paths' | 'log'>, options: FrameSocketOptions) {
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
  // One that a crashed run left. Closing removes the file; later it may be another session's.
  remove(path);
  server.listen(path, () => {
    try {
      chmodSync(path, 0o600);
    } catch {
      // Its folder is closed to others anyway.
    }
  });

  const socket: FrameSocket = {
    path,
    connections,
    close() {
      server.close();
      for (const connection of connections) connection.destroy();
    },
  };
  return socket;
}

function remove(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Binding to the path will tell.
  }
}
