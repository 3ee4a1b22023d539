import type { AccountRecord } from '../accounts/accounts.ts';
import { clearTransferHistory, transferAccountKey } from '../files/transferHistory.ts';
import { clearZivraHistoryForAccount } from '../tools/zivra/accountStorage.ts';

/** Deletes what the pages have stored about an account that was removed from this computer. */
export function forgetAccount(account: AccountRecord): void {
  clearTransferHistory(transferAccountKey(account));
  void clearZivraHistoryForAccount(account);
}
