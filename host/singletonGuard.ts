import { readdirSync, readFileSync, readlinkSync, statSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { userInfo } from 'node:os';
import { join } from 'node:path';

/**
 * A second lock beside the platform's: an abstract socket, whose name the kernel frees when its holder ends,
 * however it ends. Answers false when another instance holds it; that one is then asked to come forward.
 */
export function acquireSingletonGuard(name: string, onOtherStart: () => void): Promise<boolean> {
  const address = `\0${name}`;
  return new Promise((resolve) => {
    const server = createServer((connection) => {
      connection.on('error', () => {});
      connection.destroy();
      onOtherStart();
    });
    server.on('error', (error: NodeJS.ErrnoException) => {
      // Any other fault of the guard is no reason to keep the client from starting.
      if (error.code !== 'EADDRINUSE' || !isHeldByUser(name)) return resolve(true);
      const holder = connect(address, () => holder.end());
      holder.on('error', () => {});
      holder.on('close', () => resolve(false));
    });
    server.listen(address, () => resolve(true));
  });
}

/** Abstract names belong to nobody: a program of another user may hold this one, and is no instance of ours. */
function isHeldByUser(name: string): boolean {
  const lines = readFileSync('/proc/net/unix', 'utf8').split('\n');
  const sockets = lines.filter((line) => line.endsWith(` @${name}`)).map((line) => `socket:[${line.split(/ +/)[6]}]`);
  const { uid } = userInfo();
  // Processes and files that end meanwhile are none.
  const filesOf = (process: string) => {
    try {
      const folder = join('/proc', process, 'fd');
      return statSync(folder).uid === uid ? readdirSync(folder).map((file) => join(folder, file)) : [];
    } catch {
      return [];
    }
  };
  const isSocket = (file: string) => {
    try {
      return sockets.includes(readlinkSync(file));
    } catch {
      return false;
    }
  };
  return readdirSync('/proc').flatMap(filesOf).some(isSocket);
}
