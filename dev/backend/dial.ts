import { createConnection, type Socket } from 'node:net';
import { join } from 'node:path';
import { createFrameReader, packFrame } from '../../host/remote/framePipe.ts';
import type { Dial } from './world.ts';

const RETRY_MS = 50;
const MOST_TRIES = 100;

/**
 * Connects to the host's session sockets in this folder, as the real backend does for remote sessions. A host that is
 * busy opens them late, so it is tried again.
 */
export const createDial =
  (folder: string): Dial =>
  (name, hear = () => {}) => {
    let connection: Socket | null = null;
    let closed = false;
    const waiting: Buffer[] = [];

    function connect(tries: number): void {
      const socket = createConnection(join(folder, `${name}.sock`));
      socket.on('data', createFrameReader(hear));
      socket.once('connect', () => {
        connection = socket;
        for (const frame of waiting) socket.write(frame);
        if (closed) socket.end();
      });
      socket.on('error', () => {
        if (!connection && !closed && tries > 1) setTimeout(connect, RETRY_MS, tries - 1);
      });
    }
    connect(MOST_TRIES);

    return {
      send(header, payload) {
        const frame = packFrame(header, payload);
        if (!connection) waiting.push(frame);
        else if (!connection.destroyed) connection.write(frame);
      },
      get busy() {
        return !connection || connection.destroyed || connection.writableNeedDrain;
      },
      close() {
        closed = true;
        connection?.end();
      },
    };
  };
