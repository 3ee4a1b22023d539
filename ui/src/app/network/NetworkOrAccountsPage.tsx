import { AccountGate } from '../accounts/AccountGate.tsx';
import { hasAccount } from '../accounts/accountList.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { NetworkPage } from './NetworkPage.tsx';

/** Shows the account list instead of the network page while it is open, or if there is no account. */
export default function NetworkOrAccountsPage() {
  const { accounts, listOpen } = useRoot();
  const isListOpen = useStore(listOpen);
  return useStore(accounts, hasAccount) && !isListOpen ? <NetworkPage /> : <AccountGate />;
}
