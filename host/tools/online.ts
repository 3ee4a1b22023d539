import type { DesktopWindow } from '../../platform/types.ts';

/** Whether the computer is online according to the browser. If the page cannot tell, it is assumed to be. */
export const isOnline = async (page: DesktopWindow): Promise<boolean> =>
  (await page.run('navigator.onLine').catch(() => true)) !== false;
