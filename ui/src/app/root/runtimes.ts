/** The features that work on while their pages are closed; they last as long as the main window's page. */
import type { AccountData } from '../accounts/accounts.ts';
import type { NotificationsRuntime } from '../notifications/notificationsRuntime.ts';
import { useNotificationsRuntime } from '../notifications/useNotificationsRuntime.ts';
import type { PageKey } from '../routes.ts';
import type { SettingsRuntime } from '../settings/settingsRuntime.ts';
import { useSettingsRuntime } from '../settings/useSettingsRuntime.ts';
import type { NetworkRuntime } from '../vpn/runtimeRecord.ts';
import type { StartupData } from '../vpn/startupData.ts';
import { useNetworkRuntime } from '../vpn/useNetworkRuntime.ts';
import { shouldHideNotification } from './notificationFilter.ts';
import type { Root } from './root.ts';

/** What the shell and its pages get of them. */
export interface Runtimes {
  networkRuntime: NetworkRuntime;
  notificationsRuntime: NotificationsRuntime;
  settingsRuntime: SettingsRuntime;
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
  const enabled = startupData.status === 'ready';
  const notificationsRuntime = useNotificationsRuntime(activePage, enabled, {
    shouldHideNotification: ({ message }) => shouldHideNotification(message, networkRuntime, Date.now()),
  });
  const settingsRuntime = useSettingsRuntime({ activePage, startupData, enabled });
  return { networkRuntime, notificationsRuntime, settingsRuntime };
}
