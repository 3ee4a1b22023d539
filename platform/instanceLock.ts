import { spawnSync } from 'node:child_process';
import { closeSync, openSync, rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

/** A start of the program: its arguments, and the folder that relative ones among them mean. */
export interface Launch {
  args: string[];
  folder: string;
}

const HAND_OVER_MS = 3000;

/**
 * One running instance for each socket; a file beside it is locked. True for the first start, which then hears of
 * the later ones; false for those, once they have handed over how they were started.
 */
export async function acquireInstanceLock(
  socket: string,
  launch: Launch,
  onLaterLaunch: (launch: Launch) => void,
): Promise<boolean> {
  for (const deadline = Date.now() + HAND_OVER_MS; Date.now() < deadline; await sleep(50)) {
    if (lockForLife(`${socket}.lock`)) {
      // What an instance left behind that was killed.
      rmSync(socket, { force: true });
      await listen(socket, onLaterLaunch);
      return true;
    }
    // The instance that holds the lock may not listen yet, or end just now.
    if (await handOver(socket, launch)) break;
  }
  return false;
}

/**
 * Locks the open file itself, through the program `flock`: the lock belongs to the file as this process has it
 * open, outlasts that program, and ends with this process, however it ends.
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
