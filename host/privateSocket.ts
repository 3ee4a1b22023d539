import { chmodSync, rmSync } from 'node:fs';
import type { Server } from 'node:net';

/** Has the server listen on a unix socket of this user alone, in place of one that a crashed run left behind. */
export function listenPrivately(server: Server, path: string, listening = () => {}): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Binding to the path will tell.
  }
  server.listen(path, () => {
    try {
      chmodSync(path, 0o600);
    } catch {
      // Its folder is closed to others anyway.
    }
    listening();
  });
}
