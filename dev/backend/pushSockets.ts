import { createConnection, type Socket } from 'node:net';
import { join } from 'node:path';
import type { BackendRecord } from '../../contract/index.ts';
import type { PushSocket } from './world.ts';

/** Writes lines to the host's push sockets, over one connection each. Without a host they are lost. */
export function createPushSockets(folder: string): (name: PushSocket, message: BackendRecord) => void {
  const connections = new Map<PushSocket, Socket>();
  return (name, message) => {
    let connection = connections.get(name);
    if (!connection || connection.destroyed) {
      connection = createConnection(join(folder, `${name}.sock`)).on('error', () => undefined);
      connections.set(name, connection);
    }
    connection.write(`${JSON.stringify(message)}\n`);
  };
}
