import { connect, createServer } from 'node:net';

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
      if (error.code !== 'EADDRINUSE') return resolve(true);
      const holder = connect(address, () => holder.end());
      holder.on('error', () => {});
      holder.on('close', () => resolve(false));
    });
    server.listen(address, () => resolve(true));
  });
}
