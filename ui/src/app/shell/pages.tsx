/** Every page of the main window by its key, the default export of its file. It is loaded when it is first opened. */
import { type ComponentType, lazy } from 'react';
import type { PageKey } from '../routes.ts';

const NotYet = lazy(() => import('../kit/NotYet.tsx'));

export const PAGES: Record<PageKey, ComponentType> = {
  home: () => <NotYet name="Home" />,
  security: () => <NotYet name="Security" />,
  network: lazy(() => import('../network/NetworkOrAccountsPage.tsx')),
  profile: lazy(() => import('../profiles/NetworkProfilesPage.tsx')),
  widgets: lazy(() => import('../tools/ToolsPage.tsx')),
  settings: lazy(() => import('../settings/SettingsPage.tsx')),
  files: lazy(() => import('../files/FilesPage.tsx')),
  notifications: lazy(() => import('../notifications/NotificationsPage.tsx')),
};
