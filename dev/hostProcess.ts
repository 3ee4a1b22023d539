/** The host in a process of its own, as an installed client has it, whose pages can be asked from outside. */
import { join } from 'node:path';
import { startHost } from '../host/start.ts';
import { startBrowser } from '../platform/browser.ts';
import { openPlatform } from '../platform/platform.ts';
import type { DesktopWindow } from '../platform/types.ts';

export interface Question {
  id: number;
  /** A part of the page's address. */
  page: string;
  expression: string;
}

const windows: DesktopWindow[] = [];
const app = join(import.meta.dirname, '../build/app');

await startHost({
  env: process.env,
  application: { folder: app, resources: app, development: false },
  launch: { args: [], folder: app },
  guardName: `orvex-client-${process.pid}`,
  acquireInstanceLock: async () => true,
  startBrowser,
  async openPlatform(options) {
    const platform = await openPlatform(options);
    const createWindow: typeof platform.createWindow = (windowOptions) => {
      const window = platform.createWindow(windowOptions);
      windows.push(window);
      return window;
    };
    return Object.assign(Object.create(platform), { createWindow });
  },
  relaunch: () => {},
  exit: (code) => process.exit(code),
  tellFailure: async () => {},
});

process.on('message', async ({ id, page, expression }: Question) => {
  const window = windows.find((one) => !one.destroyed && one.url.includes(page));
  process.send?.({ id, value: await window?.run(expression).catch(() => undefined) });
});
process.on('disconnect', () => process.exit());
