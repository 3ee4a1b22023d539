import { ROUTES, type Route } from '../routes.ts';
import type { StartupData } from '../vpn/startupData.ts';

export type Screen = 'signIn' | 'verifying' | 'failed' | 'preparing' | 'app';

/** Whether the main window shows the app or a start-up screen. */
export function mainScreen(route: Route, verified: boolean, startup: StartupData['status']): Screen {
  if (route === ROUTES.AUTH_PENDING) return 'signIn';
  if (startup === 'ready') return 'app';
  if (!verified) return 'verifying';
  return startup === 'error' ? 'failed' : 'preparing';
}
