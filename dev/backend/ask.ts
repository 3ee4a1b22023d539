import { createConnection } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Ask } from './world.ts';

/** Asks the user about an incoming file, like the backend's transfer listener. */
export const createAsk =
  (folder: string): Ask =>
  (question, hear) => {
    const connection = createConnection(join(folder, 'send_qkd_message.sock')).on('error', () => {});
    connection.write(`${JSON.stringify(question)}\n`);
    createInterface(connection).on('line', (line) => hear(JSON.parse(line)));
    return () => void connection.destroy();
  };
