import { AccountGate } from '../accounts/AccountGate.tsx';
import type { AccountScreens } from '../accounts/accountScreens.ts';
import { NetworkPage, type NetworkPageProps } from './NetworkPage.tsx';

type FromAccounts = 'onOpenAccounts' | 'onShowQr' | 'accountNotice' | 'onClearAccountNotice' | 'selectedAccount';

/** Without an account, and while the list of accounts is open, the accounts take the place of the network page. */
export function NetworkOrAccountsPage({
  accountScreens,
  ...page
}: Omit<NetworkPageProps, FromAccounts> & { accountScreens: AccountScreens }) {
  const { accountData, listOpen, onOpen, onShowQr, notice, onClearNotice } = accountScreens;
  const { selectedAccount } = accountData;
  if (!selectedAccount || listOpen) return <AccountGate {...accountScreens} />;
  return (
    <NetworkPage
      {...page}
      selectedAccount={selectedAccount}
      onOpenAccounts={onOpen}
      onShowQr={onShowQr}
      accountNotice={notice}
      onClearAccountNotice={onClearNotice}
    />
  );
}
