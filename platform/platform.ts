import { randomUUID } from 'node:crypto';
import { startBridgeServer } from './bridge/server.ts';
import { type Browser, findBrowser, launchBrowser } from './browser.ts';
import { connectSessionBus, connectSystemBus } from './dbus/bus.ts';
import { createDialogs } from './dbus/dialogs.ts';
import { createNotices } from './dbus/notices.ts';
import { followPower } from './dbus/power.ts';
import { createTray } from './dbus/tray.ts';
import type { WindowDesktop } from './openWindow.ts';
import { readPicture } from './picture.ts';
import { openPopups } from './popups.ts';
import { createProxyFinder } from './proxy.ts';
import { createShell } from './shell.ts';
import { createSignal } from './signal.ts';
import { createTheme } from './theme.ts';
import type { DesktopWindow, Platform, PlatformOptions, Tray } from './types.ts';
import { createWindow } from './window.ts';
import { createClipboard } from './x11/clipboard.ts';
import { connectDisplay, followScale } from './x11/connection.ts';
import { followDisplays } from './x11/displays.ts';
import { parkNewWindows } from './x11/parking.ts';

const WINDOW_ICON_SIZE = 64;

/** One that never started has nothing to close. */
const closeBrowser = (started: Promise<Browser>) =>
  started.then(
    (it) => it.close(),
    () => {},
  );

/**
 * Opens the desktop. Resolves as soon as windows can be asked for, while the browser that shows them is still
 * starting; rejects with a `PlatformError` when there is no browser or no display.
 */
export async function openPlatform(options: PlatformOptions): Promise<Platform> {
  const program = options.browser ?? findBrowser();
  const [display, bridgeServer] = await Promise.all([connectDisplay(), startBridgeServer()]);

  const windowClass = randomUUID();
  const parking = parkNewWindows(display, windowClass);
  const startBrowser = () => {
    const { scale } = display;
    const { profileDir, features = [] } = options;
    return launchBrowser({ program, profileDir, windowClass, scale, features });
  };
  const openPopupsOf = (started: Promise<Browser>) => {
    const popups = started.then(({ devTools }) => openPopups(devTools, parking, display.scale));
    popups.catch(() => {});
    return popups;
  };
  let browser = startBrowser();
  const popups = openPopupsOf(browser);
  const session = connectSessionBus();
  const system = connectSystemBus();

  const desktop: WindowDesktop = {
    name: options.name,
    icon: popups.then((it) => readPicture(it, options.icon, WINDOW_ICON_SIZE)),
    popups,
    display,
    theme: createTheme(session),
    bridgeHost: options.bridge,
    bridgeServer,
    xWindows: new WeakMap(),
  };
  desktop.icon.catch(() => {});
  const windows = new Set<DesktopWindow>();
  let lastId = 0;
  let tray: Tray | null = null;

  let closing = false;
  const endOfBrowser = async (): Promise<string> => {
    const watched = browser;
    const reason = await watched.then(
      ({ ended }) => ended,
      (error: Error) => error.message,
    );
    if (watched !== browser) return endOfBrowser();
    for (const window of windows) window.destroy();
    return closing ? new Promise<never>(() => {}) : reason;
  };

  const rescaled = createSignal();
  followScale(display, (scale) => {
    if (closing) return;
    const old = browser;
    const tooOld = [...windows];
    display.scale = scale;
    browser = closeBrowser(old).then(() => {
      parking.changeBrowser();
      return startBrowser();
    });
    desktop.popups = openPopupsOf(browser);
    rescaled.raise();
    for (const window of tooOld) window.destroy();
  });

  return {
    displays: await followDisplays(display),
    theme: desktop.theme,
    notices: createNotices(session, options.name, options.icon),
    dialogs: createDialogs(session, async (window) => (await desktop.xWindows.get(window))?.id ?? 0),
    shell: createShell(session),
    clipboard: createClipboard(display),
    power: followPower(session, system),
    findProxy: createProxyFinder(async () => [(await browser).devTools, await desktop.popups]),
    onRescaled: rescaled.subscribe,
    lost: endOfBrowser(),

    createWindow(windowOptions) {
      lastId += 1;
      const window = createWindow(desktop, lastId, windowOptions);
      windows.add(window);
      window.on('closed', () => windows.delete(window));
      return window;
    },
    createTray(trayOptions) {
      tray = createTray(
        {
          session,
          name: options.name,
          dense: display.scale > 1,
          readPicture: async (file) => readPicture(await desktop.popups, file),
        },
        trayOptions,
      );
      return tray;
    },
    get trayShown() {
      return tray?.shown ?? false;
    },
    async close() {
      closing = true;
      for (const window of windows) window.destroy();
      await closeBrowser(browser);
      bridgeServer.close();
      display.client.terminate();
      for (const bus of [session, system]) (await bus)?.close();
    },
  };
}
