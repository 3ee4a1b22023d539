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

/** Programs are looked for in whole paths only: what lies in the folder at hand may be anybody's. */
export const findExecutable = (name: string, path = process.env.PATH): string | undefined =>
  (path || '/usr/local/bin:/usr/bin:/bin')
    .split(':')
    .filter((folder) => folder.startsWith('/'))
    .map((folder) => join(folder, name))
    .find(isExecutable);
