import { spawnSync } from 'node:child_process';
import { closeSync, openSync, rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

/** How the program was started: its arguments, and the folder to which relative paths refer. */
export interface Launch {
  args: string[];
  folder: string;
}

const HAND_OVER_MS = 3000;

/**
 * Allows one running instance per socket, by locking a file next to it. Resolves to true for the first instance, which
 * is then told about later starts. For those it resolves to false, once they have passed on how they were started.
 */
export async function acquireInstanceLock(
  socket: string,
  launch: Launch,
  onLaterLaunch: (launch: Launch) => void,
): Promise<boolean> {
  for (const deadline = performance.now() + HAND_OVER_MS; performance.now() < deadline; await sleep(50)) {
    if (lockForLife(`${socket}.lock`)) {
      // An instance that was killed may have left its socket behind.
      rmSync(socket, { force: true });
      await listen(socket, onLaterLaunch);
      return true;
    }
    // The instance that holds the lock may not be listening yet, or may be about to end.
    if (await handOver(socket, launch)) break;
  }
  return false;
}

/**
 * Locks a file with the program `flock`. The lock belongs to this process's open file description, so it persists after
 * that program exits, and is released when this process ends for any reason.
 */
function lockForLife(file: string): boolean {
  const opened = openSync(file, 'a', 0o600);
  const { status, error } = spawnSync('flock', ['--nonblock', '3'], { stdio: ['ignore', 'ignore', 'ignore', opened] });
  if (status !== 0) closeSync(opened);
  if (error) throw error;
  return status === 0;
}

function listen(socket: string, onLaterLaunch: (launch: Launch) => void): Promise<void> {
  const server = createServer({ allowHalfOpen: true }, (connection) => {
    let received = '';
    connection.setEncoding('utf8');
    connection.on('error', () => {});
    connection.on('data', (part) => {
      received += part;
    });
    connection.on('end', () => {
      const launch = parseLaunch(received);
      if (launch) onLaterLaunch(launch);
      connection.end(launch ? 'heard' : '');
    });
  });
  server.unref();
  return new Promise((resolve, reject) => server.once('error', reject).listen(socket, resolve));
}

function handOver(socket: string, launch: Launch): Promise<boolean> {
  return new Promise((resolve) => {
    const connection = createConnection(socket, () => connection.end(JSON.stringify(launch)));
    connection.on('error', () => {});
    connection.setTimeout(HAND_OVER_MS, () => connection.destroy());
    connection.once('data', () => resolve(true));
    connection.once('close', () => resolve(false));
  });
}

function parseLaunch(received: string): Launch | null {
  try {
    const { args, folder } = JSON.parse(received) as Partial<Launch>;
    if (!Array.isArray(args) || typeof folder !== 'string') return null;
    return { args: args.map(String), folder };
  } catch {
    return null;
  }
}
