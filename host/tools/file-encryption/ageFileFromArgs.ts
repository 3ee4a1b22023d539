import { statSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Marks the next argument as a file to decrypt, whatever its extension. */
const DECRYPT_ARG = '--decrypt';

/**
 * Finds the encrypted file among the client's arguments, or returns an empty string. Relative paths refer to `folder`,
 * in which the client was started.
 */
export function ageFileFromArgs(args: string[], folder: string): string {
  for (const [at, arg] of args.entries()) {
    const named = arg === DECRYPT_ARG ? args[at + 1] : /\.age$/i.test(arg) && arg;
    const path = named && toPath(named, folder);
    if (path && isFile(path)) return path;
  }
  return '';
}

function toPath(named: string, folder: string): string {
  if (!/^file:\/\//i.test(named)) return resolve(folder, named);
  try {
    return fileURLToPath(named);
  } catch {
    return '';
  }
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
