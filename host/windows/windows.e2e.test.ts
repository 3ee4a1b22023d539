import { cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { eventually } from '../../platform/testing/eventually.ts';
import { expectPlace } from '../../platform/testing/expectPlace.ts';
import { next, type RealPlatform, startRealPlatform } from '../../platform/testing/realPlatform.ts';
import type { DesktopWindow } from '../../platform/types.ts';
import type { Services } from '../services.ts';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createMainWindowController, type MainWindow } from './mainWindow.ts';
import { isRendererBundleError } from './renderVerdict.ts';
import { createToolWindows, type ToolWindows } from './toolWindows.ts';
import { loadWindowStateConfig } from './windowState.ts';

let real: RealPlatform;
let page: string;
beforeAll(async () => {
  real = await startRealPlatform();
  mkdirSync(join(real.folder, 'ui/dist'), { recursive: true });
  page = join(real.folder, 'ui/dist/index.html');
});
afterAll(() => real.close());

let mainWindow: MainWindow;
let tools: ToolWindows;
afterEach(() => {
  vi.useRealTimers();
  tools.hideAllWidgetWindows();
  mainWindow.window?.destroy();
});

function createServices(): Services {
  return {
    ...createFakeServices(),
    platform: real.platform,
    buildRendererAppUrl: (hash = '#/boot') => pathToFileURL(page).href + hash,
  };
}
function start(services: Services): DesktopWindow {
  mainWindow = createMainWindowController(services, loadWindowStateConfig(services));
  tools = createToolWindows(services, mainWindow);
  mainWindow.createMainWindow();
  return mainWindow.window as DesktopWindow;
}
const tool = (id: string) => tools.windows.find((one) => one.id === id)?.window as DesktopWindow;

test('tools open next to the main window, follow its layout, and are restored after a restart', async () => {
  writeFileSync(page, '<!doctype html><title>Main</title><div id="root"><p>Page</p></div>');
  const services = createServices();
  const main = start(services);
  await next(main, 'shown');
  await expectPlace('Main', { x: 1084, y: 384, width: 500, height: 600 });
  tools.openWidgetWindow('password-vault');
  await next(tool('password-vault'), 'shown');
  await expectPlace('Password Vault', { x: 584, y: 384, width: 500, height: 400 });

  await mainWindow.handlers.requests['set-main-window-expanded'](main, true);
  await expectPlace('Main', { x: 704, y: 344, width: 880, height: 640 });
  await expectPlace('Password Vault', { x: 204, y: 344, width: 500, height: 400 });

  main.hide();
  expect(tools.windows).toEqual([]);
  main.destroy();
  const again = start(services);
  await next(again, 'shown');
  await next(tool('password-vault'), 'shown');
  await expectPlace('Main', { x: 704, y: 344, width: 880, height: 640 });
  await expectPlace('Password Vault', { x: 204, y: 344, width: 500, height: 400 });
});

test.each([
  ['cannot load', null],
  ['loads and draws nothing', '<!doctype html><div id="root"></div>'],
])('a page that %s is replaced by a notice in a visible window', async (_name, content) => {
  if (content) writeFileSync(page, content);
  else rmSync(page, { force: true });
  // The guard waits for a long time, so the test speeds up its clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  const main = start(createServices());
  while (!main.url.startsWith('data:')) {
    vi.advanceTimersByTime(500);
    await new Promise(setImmediate);
  }
  vi.useRealTimers();
  await eventually(async () =>
    expect(await main.run('document.body.innerText')).toContain('could not load its interface'),
  );
  expect(main.visible).toBe(true);
});

test("the client's own page is noticed at once when a part of its code is missing", async () => {
  const pages = join(process.env.ORVEX_TEST_PAGES ?? '', 'dist');
  cpSync(pages, dirname(page), { recursive: true, filter: (file) => !file.includes('/start-') });
  const main = start(createServices());
  const isNoticed = vi.fn(isRendererBundleError);
  main.on('console', ({ level, text, source }) => isNoticed(level, text, source));
  await eventually(() => expect(isNoticed).toHaveReturnedWith(true));
});
