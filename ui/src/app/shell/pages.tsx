/** Every page of the main window by its key. A page's code is loaded when it is first opened. */
import { lazy, type ReactNode } from 'react';
import type { PageKey } from '../routes.ts';
import type { PageProps } from './shellProps.ts';

const NotYet = lazy(() => import('../kit/NotYet.tsx'));
const NetworkOrAccountsPage = lazy(async () => ({
  default: (await import('../network/NetworkOrAccountsPage.tsx')).NetworkOrAccountsPage,
}));
const NetworkProfilesPage = lazy(async () => ({
  default: (await import('../profiles/NetworkProfilesPage.tsx')).NetworkProfilesPage,
}));
const ToolsPage = lazy(async () => ({ default: (await import('../tools/ToolsPage.tsx')).ToolsPage }));
const SettingsPage = lazy(async () => ({ default: (await import('../settings/SettingsPage.tsx')).SettingsPage }));
const NotificationsPage = lazy(async () => ({
  default: (await import('../notifications/NotificationsPage.tsx')).NotificationsPage,
}));

export const PAGES: Record<PageKey, (shell: PageProps) => ReactNode> = {
  home: () => <NotYet name="Home" />,
  security: () => <NotYet name="Security" />,
  network: (shell) => <NetworkOrAccountsPage {...shell} />,
  profile: (shell) => <NetworkProfilesPage {...shell} onWaitingStateChange={shell.onProfileWaitingStateChange} />,
  widgets: (shell) => <ToolsPage {...shell} onConnect={shell.connectVpn} />,
  settings: (shell) => <SettingsPage {...shell} />,
  files: () => <NotYet name="Files" />,
  notifications: ({ notificationsRuntime, navActivePage, onSelectPage }) => (
    <NotificationsPage
      notificationsRuntime={notificationsRuntime}
      onBack={() => onSelectPage(navActivePage)}
      onOpenSettings={() => onSelectPage('settings')}
    />
  ),
};
