import { appendFileSync, mkdirSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { appDataDir } from './paths.ts';
import type { Log } from './services.ts';

/** Logs to the console, and start-up diagnostics also to a file. */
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

/** Logging must never cause a failure itself. */
function attempt(write: () => void): void {
  try {
    write();
  } catch {
    // The disk is full or the terminal closed, so the line is lost.
  }
}
