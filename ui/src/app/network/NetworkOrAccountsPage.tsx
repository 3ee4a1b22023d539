import { AccountGate } from '../accounts/AccountGate.tsx';
import { hasAccount } from '../accounts/accountList.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { NetworkPage } from './NetworkPage.tsx';

/** Without an account, and while the list of accounts is open, the accounts take the place of the network page. */
export default function NetworkOrAccountsPage() {
  const { accounts, listOpen } = useRoot();
  const isListOpen = useStore(listOpen);
  return useStore(accounts, hasAccount) && !isListOpen ? <NetworkPage /> : <AccountGate />;
}
