import type { AccountScreens } from '../accounts/accountScreens.ts';
import type { AccountData, AccountRecord } from '../accounts/accounts.ts';
import type { Runtimes } from '../root/runtimes.ts';
import type { NavPage, PageKey } from '../routes.ts';
import type { StartupData } from '../vpn/startupData.ts';
import type { QkdActivity } from './TopBar.tsx';

/** What the root hands the shell. */
export interface AppShellProps extends Runtimes {
  /** The page to show, past the account gate. */
  activePage: PageKey;
  navActivePage: NavPage;
  accountGateActive: boolean;
  onSelectPage: (page: PageKey) => void;
  /** Runs the start-up again behind the loading screen. */
  onRefresh: (page?: string) => Promise<void>;
  /** Loads the start-up data behind the page. */
  onSoftRefresh: (page?: string) => Promise<StartupData>;
  profileWaitingActive: boolean;
  onProfileWaitingStateChange: (waiting: boolean) => void;
  startupData: StartupData;
  accountData: AccountData;
  onGatewaySelected: (account: Partial<AccountRecord>, gateway: string) => void;
  accountScreens: AccountScreens;
  authFailedNotificationPending: boolean;
  onConsumeAuthFailedNotification: () => void;
  qkdActivity: QkdActivity;
  onOpenAccounts: () => void;
}

/** What the shell adds for its pages. */
export interface PageProps extends AppShellProps {
  hasAccount: boolean;
  /** Shows a tool on the tools page. */
  openTool: (toolId: string) => void;
  /** The tool that waits to be opened there; empty when none does. */
  requestedToolId: string;
  onToolRequestHandled: () => void;
  connectVpn: () => void;
}
