import { chmodSync, rmSync } from 'node:fs';
import type { Server } from 'node:net';

/** Listens on a unix socket that only this user can access. Replaces a socket file that a crash has left behind. */
export function listenPrivately(server: Server, path: string, listening = () => {}): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // If the file is still there, listening fails and reports it.
  }
  server.listen(path, () => {
    try {
      chmodSync(path, 0o600);
    } catch {
      // Other users cannot access the folder anyway.
    }
    listening();
  });
}
