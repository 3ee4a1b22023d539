import { readdir, readFile, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { AccountIconReply, AccountQrReply, DeletedReply, Refused } from '../../contract/index.ts';
import { recordOf } from '../fields.ts';
import type { PageHandlers, Services } from '../services.ts';

const ICON_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.svg': 'image/svg+xml',
};
const MISSING_INFO: Refused = { ok: false, error: 'Missing account info' };

/** Serves the pictures that the backend stores for each account. */
export function createAccountImages({ paths: { appData } }: Pick<Services, 'paths'>) {
  async function readQrImage(path: string | null): Promise<AccountQrReply> {
    if (!path) return MISSING_INFO;
    try {
      return { ok: true, b64: await readFile(path, 'base64') };
    } catch {
      return { ok: false, error: 'QR code not found for this account.' };
    }
  }

  async function deleteQrImage(path: string | null): Promise<DeletedReply> {
    if (!path) return MISSING_INFO;
    try {
      await rm(path, { force: true });
      return { ok: true };
    } catch (error) {
      return { ok: false, error: (error as Error).message || 'Could not delete the QR code.' };
    }
  }

  async function readIcon(folder: string | null): Promise<AccountIconReply> {
    if (!folder) return MISSING_INFO;
    try {
      const names = (await readdir(folder)).sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b)));
      for (const name of names) {
        const mime = ICON_TYPES[extname(name).toLowerCase()];
        if (mime) return { ok: true, b64: await readFile(join(folder, name), 'base64'), mime };
      }
    } catch {
      // Same result as without a picture in the folder.
    }
    return { ok: false, error: 'No icon found for this account.' };
  }

  // Showing and deleting must use the same file, because it contains the secret of the account's codes.
  const qrImage = (account: unknown) => {
    const path = accountPath(join(appData, 'qr'), account, ['companyName', 'email', 'deviceId']);
    return path && `${path}.png`;
  };
  const iconFolder = (account: unknown) => accountPath(join(appData, 'icon'), account, ['companyName', 'email']);

  return {
    handlers: {
      requests: {
        'get-totp-qr-image': (_from, account) => readQrImage(qrImage(account)),
        'delete-totp-qr-image': (_from, account) => deleteQrImage(qrImage(account)),
        'get-account-icon-image': (_from, account) => readIcon(iconFolder(account)),
      },
    } satisfies PageHandlers,
  };
}

/** Null unless every field is a plain file name, so that the path cannot leave the folder. */
function accountPath(folder: string, account: unknown, fields: string[]): string | null {
  const names = fields.map((field) => recordOf(account)?.[field]);
  return names.every(isFileName) ? join(folder, ...names) : null;
}

function isFileName(name: unknown): name is string {
  return typeof name === 'string' && !['', '.', '..'].includes(name) && !/[/\0]/.test(name);
}
