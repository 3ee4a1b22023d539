import type { AccountData, AccountList, AccountRecord } from './accounts.ts';

/** All that the accounts screen needs of the client around it. */
export interface AccountScreens {
  accountData: AccountData;
  /** The list stands in front of the network page, though an account is selected. */
  listOpen: boolean;
  /** The client requires an account and has none. */
  gated: boolean;
  /** The tunnel is up or changing; it goes down before an account is switched. */
  vpnUp: boolean;
  /** "added", "removed" or empty. */
  notice: string;
  onNotice: (notice: string) => void;
  onClearNotice: () => void;
  /** Switches to the account; rejects with words fit to show. */
  onAccountSelected: (account: AccountRecord) => Promise<AccountList>;
  /** Adopts a list that the screen got itself. */
  onAccountRegistered: (list: AccountList) => void;
  onEnterApp: () => void;
  onOpen: () => void;
  onClose: () => void;
  onRefresh: () => Promise<AccountList | null>;
  onShowQr: (account: AccountRecord) => Promise<void>;
  onUninstall: () => void;
}
