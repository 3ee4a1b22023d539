import type { AccountRecord } from '../accounts/accounts.ts';
import { clearTransferHistory, transferAccountKey } from '../files/transferHistory.ts';
import { clearZivraHistoryForAccount } from '../tools/zivra/accountStorage.ts';

/** Deletes what is stored about an account that was removed from this computer, including its sign-in to the drive. */
export function forgetAccount(account: AccountRecord): void {
  clearTransferHistory(transferAccountKey(account));
  void clearZivraHistoryForAccount(account);
  globalThis.desktopBridge?.send?.('forget-web-pages');
}
