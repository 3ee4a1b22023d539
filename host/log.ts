import { appendFileSync, mkdirSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { appDataDir } from './paths.ts';
import type { Log } from './services.ts';

/** The start-up log is kept in a file of its own. */
export function createLog({ development }: { development: boolean }, env: NodeJS.ProcessEnv): Log {
  const startupLog = join(appDataDir(env), 'log', 'renderer.log');
  const print =
    (write: (...values: unknown[]) => void) =>
    (...values: unknown[]) =>
      write('[main]', ...values);
  const ignore = () => {};
  return {
    devLog: development ? print(console.log) : ignore,
    devWarn: development ? print(console.warn) : ignore,
    devError: print(console.error),

    logStartup(line) {
      const entry = `${new Date().toISOString()} [main] ${line}\n`;
      attempt(() => writeSync(process.stderr.fd, entry));
      attempt(() => {
        mkdirSync(dirname(startupLog), { recursive: true, mode: 0o700 });
        appendFileSync(startupLog, entry, { mode: 0o600 });
      });
    },
  };
}

/** Diagnostics never break what they report on. */
function attempt(write: () => void): void {
  try {
    write();
  } catch {
    // A full disk or a closed terminal: the line is lost.
  }
}
