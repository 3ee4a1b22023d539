/** The keys under which the page's storage contains the conversations and the chosen model of each account. */
import { inTurnWithPageStorage } from '../pageStorageTurns.ts';
import { removeWidgetValue } from '../toolValues.ts';

export const CONVERSATIONS = 'conversations';
export const MODEL_CHOICE = 'model';

/** Used by earlier versions, which did not separate accounts. */
export const LEGACY_STORAGE_ID = 'zivra';
export const NO_ACCOUNT_STORAGE_ID = 'zivra-without-account';

/** `accountKey` comes from the host's `ZivraAccessState`. */
export const zivraStorageId = (accountKey: string): string =>
  accountKey ? `zivra.${fnv1a64Hex(accountKey)}` : NO_ACCOUNT_STORAGE_ID;

export function fnv1a64Hex(text: string): string {
  let hash = 0xcbf29ce484222325n;
  for (const byte of new TextEncoder().encode(text)) {
    hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n);
  }
  return hash.toString(16).padStart(16, '0');
}

/** Deletes the conversations of an account that is removed from this computer. Never throws. */
export async function clearZivraHistoryForAccount(account: { email: string; companyName: string }): Promise<void> {
  const parts = [account.email, account.companyName].map((part) => part.trim().toLowerCase());
  if (!parts.some(Boolean)) return;
  const storageId = zivraStorageId(parts.join('|'));
  try {
    await inTurnWithPageStorage(storageId, () => {
      removeWidgetValue(storageId, CONVERSATIONS);
      removeWidgetValue(storageId, MODEL_CHOICE);
    });
  } catch {
    // Without access to the storage, nothing can be deleted.
  }
}
