/** Every page of the main window by its key. A page's code is loaded when it is first opened. */
import { lazy, type ReactNode } from 'react';
import type { PageKey } from '../routes.ts';
import type { PageProps } from './shellProps.ts';

const NotYet = lazy(() => import('./NotYet.tsx'));
const NetworkOrAccountsPage = lazy(async () => ({
  default: (await import('../network/NetworkOrAccountsPage.tsx')).NetworkOrAccountsPage,
}));
const NetworkProfilesPage = lazy(async () => ({
  default: (await import('../profiles/NetworkProfilesPage.tsx')).NetworkProfilesPage,
}));

export const PAGES: Record<PageKey, (shell: PageProps) => ReactNode> = {
  home: () => <NotYet name="Home" />,
  security: () => <NotYet name="Security" />,
  network: (shell) => <NetworkOrAccountsPage {...shell} />,
  profile: (shell) => <NetworkProfilesPage {...shell} onWaitingStateChange={shell.onProfileWaitingStateChange} />,
  widgets: () => <NotYet name="Tools" />,
  settings: () => <NotYet name="Settings" />,
  files: () => <NotYet name="Files" />,
  notifications: () => <NotYet name="Notifications" />,
};
