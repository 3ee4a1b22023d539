/** The features that work on while their pages are closed; they last as long as the main window's page. */
import type { AccountData } from '../accounts/accounts.ts';
import type { NetworkRuntime } from '../network/runtimeRecord.ts';
import { useNetworkRuntime } from '../network/useNetworkRuntime.ts';
import type { PageKey } from '../routes.ts';
import type { Root } from './root.ts';
import type { StartupData } from './startupData.ts';

/** What the shell and its pages get of them. */
export interface Runtimes {
  networkRuntime: NetworkRuntime;
}

interface RuntimeInputs {
  activePage: PageKey;
  startupData: StartupData;
  accountData: AccountData;
}

export function useRuntimes(root: Root, { activePage, startupData, accountData }: RuntimeInputs): Runtimes {
  const hasAccount = accountData.selectedAccount !== null;
  const networkRuntime = useNetworkRuntime(startupData, hasAccount && startupData.status !== 'error', activePage, {
    refreshStartupData: root.startup.refreshStartupData,
  });
  return { networkRuntime };
}
