import { createConnection, type Socket } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Ask } from './world.ts';

/**
 * Asks the user about incoming files. Like the backend's transfer listener, it has one connection for all questions, and
 * closes it to withdraw one.
 */
export function createAsk(folder: string): Ask {
  let connection: Socket | null = null;
  let hearAnswer: Parameters<Ask>[1];
  const connect = () => {
    const opened = createConnection(join(folder, 'send_qkd_message.sock')).on('error', () => {});
    createInterface(opened).on('line', (line) => hearAnswer(JSON.parse(line)));
    return opened;
  };
  return (question, hear) => {
    hearAnswer = hear;
    if (!connection || connection.destroyed) connection = connect();
    connection.write(`${JSON.stringify(question)}\n`);
    return () => void connection?.destroy();
  };
}
