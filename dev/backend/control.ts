/** Lets a test or a demonstration control the simulated backend from another process. */
import { rmSync } from 'node:fs';
import { createConnection, createServer } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import type { SimulationControl } from './simulation.ts';

const SOCKET = 'simulation.sock';
/** How long a call waits for the backend to start. */
const START_TIMEOUT_MS = 10_000;

/** The same functions, each returning a promise. */
type Remote<Control> = {
  [Name in keyof Control]: Control[Name] extends (...args: infer Args) => infer Answer
    ? (...args: Args) => Promise<Answer>
    : Remote<Control[Name]>;
};
export type RemoteControl = Remote<SimulationControl>;

/** Each call is one line, such as [["tunnel", "run"], "drops"], and is answered with the result. */
export function serveControl(control: SimulationControl, folder: string): void {
  const path = join(folder, SOCKET);
  rmSync(path, { force: true });
  createServer((connection) => {
    connection.on('error', () => undefined);
    createInterface(connection).once('line', (line) => {
      const [names, ...args] = JSON.parse(line) as [string[], ...unknown[]];
      const called = names.reduce<unknown>((part, name) => (part as Record<string, unknown>)[name], control);
      connection.end(JSON.stringify((called as (...args: unknown[]) => unknown)(...args) ?? null));
    });
  }).listen(path);
}

/** Controls the backend whose sockets are in `folder`, even after it was restarted. */
export function remoteControl(folder: string): RemoteControl {
  const call = async (names: string[], args: unknown[]): Promise<unknown> => {
    const connection = await connect(join(folder, SOCKET));
    connection.write(`${JSON.stringify([names, ...args])}\n`);
    // A backend that was told to crash sends no answer.
    return JSON.parse((await text(connection)) || 'null');
  };
  const member = (names: string[]): unknown =>
    new Proxy(() => undefined, {
      get: (_, name) => member([...names, String(name)]),
      apply: (_, _this, args) => call(names, args),
    });
  return member([]) as RemoteControl;
}

async function connect(path: string) {
  for (const deadline = performance.now() + START_TIMEOUT_MS; ; await sleep(50)) {
    const connection = createConnection(path);
    const failure = await new Promise<Error | null>((settle) => {
      connection.once('connect', () => settle(null)).once('error', settle);
    });
    if (!failure) return connection;
    if (performance.now() > deadline) throw failure;
  }
}
