import { startHost } from '../host/start.ts';
import { startBrowser } from '../platform/browser.ts';
import { openPlatform } from '../platform/platform.ts';
import type { DesktopWindow, Platform } from '../platform/types.ts';

export interface OwnHost {
  quit(): void;
  /** Every window that it has open, the main window first. */
  windows(): DesktopWindow[];
}

/** The real host, which takes no notice of a client that the user has running. */
export async function startOwnHost(
  env: NodeJS.ProcessEnv,
  application: { folder: string; resources: string },
  exit: () => void,
): Promise<OwnHost> {
  const windows: DesktopWindow[] = [];
  const host = await startHost({
    env,
    application: { ...application, development: false },
    launch: { args: [], folder: application.folder },
    guardName: `orvex-client-${application.resources}-${process.pid}`,
    acquireInstanceLock: async () => true,
    startBrowser,
    openPlatform: async (options) => recordWindows(await openPlatform(options), windows),
    relaunch: () => {},
    exit,
    tellFailure: async (reason) => console.error(reason),
  });
  if (!host) throw new Error('There is such a host already.');
  return { quit: host.quit, windows: () => windows.filter((window) => !window.destroyed) };
}

/** The platform itself, with what it tells of the desktop at any time, except that it notes its windows here. */
function recordWindows(platform: Platform, windows: DesktopWindow[]): Platform {
  const createWindow: Platform['createWindow'] = (options) => {
    const window = platform.createWindow(options);
    windows.push(window);
    return window;
  };
  return Object.create(platform, { createWindow: { value: createWindow } });
}
