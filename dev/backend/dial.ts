import { createConnection } from 'node:net';
import { join } from 'node:path';
import { createFrameReader, packFrame } from '../../host/remote/framePipe.ts';
import type { Dial } from './world.ts';

/** Connects to the host's session sockets in this folder, as the real backend does for remote sessions. */
export const createDial =
  (folder: string): Dial =>
  (name, hear = () => {}) => {
    const connection = createConnection(join(folder, `${name}.sock`));
    connection.on('error', () => {});
    connection.on('data', createFrameReader(hear));
    return {
      send: (header, payload) => void (connection.destroyed || connection.write(packFrame(header, payload))),
      get busy() {
        return connection.destroyed || connection.writableNeedDrain;
      },
      close: () => void connection.end(),
    };
  };
