/** How a test or a demonstration in another process gives the simulated backend its directions. */
import { rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { SimulationControl } from './simulation.ts';

const SOCKET = 'simulation.sock';
/** How long a call waits for a backend that is still starting. */
const START_TIMEOUT_MS = 10_000;

export type RemoteControl = {
  [Name in keyof SimulationControl]: (
    ...args: Parameters<SimulationControl[Name]>
  ) => Promise<ReturnType<SimulationControl[Name]>>;
};

/** One line for each call, [name, ...arguments], and the result as the answer. */
export function serveControl(control: SimulationControl, folder: string): void {
  const path = join(folder, SOCKET);
  rmSync(path, { force: true });
  createServer((connection) => {
    connection.on('error', () => undefined);
    createInterface(connection).once('line', (line) => {
      const [name, ...args] = JSON.parse(line) as [keyof SimulationControl, ...never[]];
      const call = control[name] as (...args: never[]) => unknown;
      connection.end(JSON.stringify(call(...args) ?? null));
    });
  }).listen(path);
}

/** Controls the backend whose sockets lie in `folder`, also after it was started anew. */
export function remoteControl(folder: string): RemoteControl {
  const call = async (name: string, args: unknown[]): Promise<unknown> => {
    const connection = await connect(join(folder, SOCKET));
    connection.write(`${JSON.stringify([name, ...args])}\n`);
    // A backend that was told to crash ends without a word.
    return JSON.parse((await text(connection)) || 'null');
  };
  return new Proxy({} as RemoteControl, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        call(String(name), args),
  });
}

async function connect(path: string) {
  for (const deadline = Date.now() + START_TIMEOUT_MS; ; await sleep(50)) {
    const connection = createConnection(path);
    const failure = await new Promise<Error | null>((settle) => {
      connection.once('connect', () => settle(null)).once('error', settle);
    });
    if (!failure) return connection;
    if (Date.now() > deadline) throw failure;
  }
}
