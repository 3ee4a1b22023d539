import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PageHandlers, Services } from '../services.ts';
import { readAccountsStore } from './accountsStore.ts';

/** Tells the pages whether the client can be used without an account, as far as files on this computer decide it. */
export function createAccountGate({ paths, log }: Pick<Services, 'paths' | 'log'>) {
  function read<T>(name: string, parse: (content: Buffer) => T, otherwise: T): T {
    try {
      return parse(readFileSync(join(paths.cnf, name)));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') log.devError(`Error reading ${name}:`, error);
      return otherwise;
    }
  }

  return {
    handlers: {
      requests: {
        'get-app-features': () => ({
          requireAccount: read('require_account.conf', readRequireAccount, null),
          accountOnDisk: read('available_accounts.conf', accountsStoreHasActiveAccount, false),
        }),
      },
    } satisfies PageHandlers,
  };
}

/** This file is written by hand, so it can have any encoding. A typo leaves the choice to the build. */
export function readRequireAccount(bytes: Buffer): boolean | null {
  const word = decodeRequireAccountFile(bytes).trim().toLowerCase();
  if (word === '1' || word === 'true') return true;
  return word === '0' || word === 'false' ? false : null;
}

function decodeRequireAccountFile(bytes: Buffer): string {
  const mark = bytes.toString('hex', 0, 2);
  if (mark === 'fffe') return bytes.toString('utf16le');
  if (mark === 'feff') return Buffer.from(bytes).swap16().toString('utf16le');
  return bytes.toString('utf8');
}

export const accountsStoreHasActiveAccount = (content: Buffer): boolean =>
  readAccountsStore(content.toString()).some(({ active }) => active === true);
