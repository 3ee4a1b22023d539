import { expect, test } from 'vitest';
import type { WebBrowser } from './browser.ts';
import type { Browser } from './launchBrowser.ts';
import type { Popups } from './popups.ts';
import { createWebPages } from './webPages.ts';

test('work in the browser fails if that ends in the meantime', async () => {
  const browser = { devTools: { browser: { on() {}, tell() {} } }, ended: Promise.resolve('SIGKILL') };
  const opened = { browser: Promise.resolve(browser as unknown as Browser), popups: Promise.resolve({} as Popups) };
  const pages = createWebPages(
    { close: async () => {} } as WebBrowser,
    () => opened,
    () => {},
  );
  await expect(pages.use(() => new Promise(() => {}))).rejects.toThrow('SIGKILL');
});
