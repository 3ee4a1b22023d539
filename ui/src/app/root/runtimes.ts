/** The features that work on while their pages are closed; they last as long as the main window's page. */
import type { AccountData } from '../accounts/accounts.ts';
import type { NetworkRuntime } from '../network/runtimeRecord.ts';
import type { PageKey } from '../routes.ts';
import type { Root } from './root.ts';
import type { StartupData } from './startupData.ts';

interface RuntimeInputs {
  activePage: PageKey;
  startupData: StartupData;
  accountData: AccountData;
}

export function useRuntimes(_root: Root, _inputs: RuntimeInputs): { networkRuntime: NetworkRuntime } {
  return { networkRuntime: AT_REST };
}

const AT_REST = {
  statusTone: 'disconnected',
  statusLabel: 'DISCONNECTED',
  rawStatusLabel: 'DISCONNECTED',
  hasMfa: false,
  isAwaitingMfa: false,
  toggleConnection: async () => {},
} as unknown as NetworkRuntime;
