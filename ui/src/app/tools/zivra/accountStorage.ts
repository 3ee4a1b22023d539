/** Where each account's conversations and chosen model lie in the page's storage. */
import { inTurn } from '../entries/inTurn.ts';
import { removeWidgetValue } from '../toolValues.ts';

export const CONVERSATIONS = 'conversations';
export const MODEL_CHOICE = 'model';

/** From the time before conversations were kept by account. */
export const LEGACY_STORAGE_ID = 'zivra';
export const NO_ACCOUNT_STORAGE_ID = 'zivra-without-account';

/** The key of the host's `ZivraAccessState`. */
export const zivraStorageId = (accountKey: string): string =>
  accountKey ? `zivra.${fnv1a64Hex(accountKey)}` : NO_ACCOUNT_STORAGE_ID;

export function fnv1a64Hex(text: string): string {
  let hash = 0xcbf29ce484222325n;
  for (const byte of new TextEncoder().encode(text)) {
    hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n);
  }
  return hash.toString(16).padStart(16, '0');
}

/** One window at a time changes an account's conversations: sealing them takes a moment. */
export const inTurnWithConversations = <T>(storageId: string, work: () => T | Promise<T>): Promise<T> =>
  inTurn(storageId, work);

/** For an account that is removed from this computer. It never fails. */
export async function clearZivraHistoryForAccount(account: { email: string; companyName: string }): Promise<void> {
  const parts = [account.email, account.companyName].map((part) => part.trim().toLowerCase());
  if (!parts.some(Boolean)) return;
  const storageId = zivraStorageId(parts.join('|'));
  try {
    await inTurnWithConversations(storageId, () => {
      removeWidgetValue(storageId, CONVERSATIONS);
      removeWidgetValue(storageId, MODEL_CHOICE);
    });
  } catch {
    // What cannot be reached stays.
  }
}
