import { accessSync, constants, statSync } from 'node:fs';
import { join } from 'node:path';

/** A regular file that the user may run. */
export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** Finds a program on the path. Relative folders are skipped, because they depend on the current folder. */
export const findExecutable = (name: string, path = process.env.PATH): string | undefined =>
  (path || '/usr/local/bin:/usr/bin:/bin')
    .split(':')
    .filter((folder) => folder.startsWith('/'))
    .map((folder) => join(folder, name))
    .find(isExecutable);
