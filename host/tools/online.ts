import type { DesktopWindow } from '../../platform/types.ts';

/** Whether the computer has any network, as the browser sees it. A page that can't tell has no reason to doubt it. */
export const isOnline = async (page: DesktopWindow): Promise<boolean> =>
  (await page.run('navigator.onLine').catch(() => true)) !== false;
