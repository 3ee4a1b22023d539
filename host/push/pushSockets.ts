import { connect, createServer, type Server, type Socket } from 'node:net';
import { createLineReader } from '../lineReader.ts';
import { listenPrivately } from '../privateSocket.ts';
import type { Services } from '../services.ts';

const LONGEST_LINE = 16 * 1024 * 1024;

export type PushSockets = ReturnType<typeof createPushSockets>;

/** The unix sockets on which the backend pushes messages to the host, one per line. */
export function createPushSockets({ paths, log }: Pick<Services, 'paths' | 'log'>) {
  const socketServers: Server[] = [];

  /** Calls the handler with each message. It can reply on the connection. */
  async function createSocketServer(
    name: string,
    handler: (message: string, connection: Socket) => void,
  ): Promise<void> {
    const path = paths.socketPath(name);
    if (!path) return;
    if (await isServed(path)) {
      log.devError(`Socket ${path} is already in use by another instance.`);
      return;
    }
    const server = createServer((connection) => readMessages(connection, handler));
    server.on('error', (error) => log.devError(`Socket server ${name} error:`, error));
    socketServers.push(server);
    listenPrivately(server, path, () => log.devLog(`Socket server listening on ${path}`));
  }

  function readMessages(connection: Socket, handler: (message: string, connection: Socket) => void): void {
    const read = createLineReader((line) => {
      try {
        handler(line, connection);
      } catch (error) {
        log.devError('Dropped a push because of an error:', error);
      }
    });
    connection.on('error', () => {});
    connection.on('data', (bytes) => {
      if (read(bytes) <= LONGEST_LINE) return;
      log.devError(`Closed a push connection: its line is longer than ${LONGEST_LINE} bytes.`);
      connection.destroy();
    });
  }

  /** This also deletes the socket files. */
  function closeSocketServers(): void {
    for (const server of socketServers.splice(0)) server.close();
  }

  return { createSocketServer, closeSocketServers };
}

/** Whether a running instance listens there, rather than the file being missing or left over from a crash. */
function isServed(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = connect(path);
    probe.once('connect', () => {
      probe.destroy();
      resolve(true);
    });
    probe.once('error', () => resolve(false));
  });
}
