import { chmodSync, rmSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { createLineReader } from '../lineReader.ts';
import type { Services } from '../services.ts';

const LONGEST_LINE = 16 * 1024 * 1024;

export type PushSockets = ReturnType<typeof createPushSockets>;

/** The unix sockets on which the backend tells the host what happens, one message a line. */
export function createPushSockets({ paths, log }: Pick<Services, 'paths' | 'log'>) {
  /** Only those that listen: a file that another instance won must not be removed at the end. */
  const socketServers: { server: Server; path: string }[] = [];

  /** Calls the handler with each message; it may answer on the connection. */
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
    removeFile(path);
    const server = createServer((connection) => readMessages(connection, handler));
    server.on('error', (error) => log.devError(`Socket server ${name} error:`, error));
    server.listen(path, () => {
      socketServers.push({ server, path });
      try {
        chmodSync(path, 0o600);
      } catch {
        // Its folder is closed to others anyway.
      }
      log.devLog(`Socket server listening on ${path}`);
    });
  }

  function readMessages(connection: Socket, handler: (message: string, connection: Socket) => void): void {
    const read = createLineReader((line) => {
      try {
        handler(line, connection);
      } catch (error) {
        log.devError('Dropped a push that cannot be handled:', error);
      }
    });
    connection.on('error', () => {});
    connection.on('data', (bytes) => {
      if (read(bytes) <= LONGEST_LINE) return;
      log.devError(`Closed a push connection: its line is longer than ${LONGEST_LINE} bytes.`);
      connection.destroy();
    });
  }

  function closeSocketServers(): void {
    for (const { server, path } of socketServers.splice(0)) {
      server.close();
      removeFile(path);
    }
  }

  return { createSocketServer, closeSocketServers };
}

/** Tells a running instance's socket from a file that a crashed one left, and from none. */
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

function removeFile(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Binding to the path will tell.
  }
}
