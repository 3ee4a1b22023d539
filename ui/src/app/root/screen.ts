import { ROUTES, type Route } from '../routes.ts';
import type { StartupData } from '../vpn/startupData.ts';

export type Screen = 'signIn' | 'verifying' | 'failed' | 'preparing' | 'app';

/** What the main window shows: the app, or how far the road to it has come. */
export function mainScreen(route: Route, verified: boolean, startup: StartupData['status']): Screen {
  if (route === ROUTES.AUTH_PENDING) return 'signIn';
  if (startup === 'ready') return 'app';
  if (!verified) return 'verifying';
  return startup === 'error' ? 'failed' : 'preparing';
}
