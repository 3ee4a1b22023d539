import type { Platform, PlatformOptions } from '../platform/types.ts';
import { ageFileFromArgs } from '../tools/ageFileType.ts';
import { createControllers } from './controllers.ts';
import { registerChromeNativeHost } from './nativeMessagingHost.ts';
import { openServices } from './openServices.ts';
import type { Application } from './paths.ts';
import type { Lifecycle } from './services.ts';
import { acquireSingletonGuard } from './singletonGuard.ts';

/** One start of the client: its command line and the folder it was given in. */
export interface Launch {
  /** What follows the program. */
  args: string[];
  folder: string;
}

/** What the host stands on; a test runs several hosts in one process. */
export interface HostEnvironment {
  env: NodeJS.ProcessEnv;
  application: Application;
  launch: Launch;
  /** The same for every launch by one user. */
  guardName: string;
  /** False when the client runs already; that instance then hears of this launch. */
  acquireInstanceLock(onLaterLaunch: (launch: Launch) => void): Promise<boolean>;
  openPlatform(options: PlatformOptions): Promise<Platform>;
  /** Starts the client again once this process has ended. */
  relaunch(): void;
  exit(code: number): void;
}

/** Null when the client runs already; that instance has come forward instead. */
export async function startHost(environment: HostEnvironment): Promise<Lifecycle | null> {
  // Another launch may come while this one is still under way.
  const onOtherLaunch = (launch?: Launch) => {
    running.then((host) => host?.comeForward(launch)).catch(() => {});
  };
  const running = run(environment, onOtherLaunch);
  return (await running)?.lifecycle ?? null;
}

async function run(environment: HostEnvironment, onOtherLaunch: (launch?: Launch) => void) {
  if (!(await environment.acquireInstanceLock(onOtherLaunch))) return null;
  if (!(await acquireSingletonGuard(environment.guardName, onOtherLaunch))) return null;

  const services = await openServices(environment, {
    pages: {
      request: (...call) => pages.request(...call),
      message: (...call) => pages.message(...call),
    },
    windows: () => [
      ...(mainWindow.window ? [mainWindow.window] : []),
      ...toolWindows.windows.map((tool) => tool.window),
    ],
    beforeQuit() {
      toolWindows.hideAllWidgetWindows();
      pushSockets.closeSocketServers();
      backend.stop();
    },
  });
  const { platform, log, backend, lifecycle, broadcastToRenderer } = services;
  const { appearance, mainWindow, toolWindows, tray, pushSockets, pushRouter, pages } = createControllers(services);

  void pushRouter.startDataSocketServer();
  void pushRouter.startVpnStatusSocketServer();
  try {
    registerChromeNativeHost(services, backend.resolveCommand());
  } catch (error) {
    log.devError('Could not register the Chrome extension native host:', error);
  }
  backend.initPythonBridge();

  appearance.applyAppearance();
  mainWindow.createMainWindow();
  tray.createTray();
  openNamedFile(environment.launch);

  const tellResumed = () => broadcastToRenderer('system-resumed', { ts: Date.now() });
  platform.power.onResume(tellResumed);
  platform.power.onUnlock(tellResumed);
  platform.onLost((reason) => {
    log.devError('The client ends, its windows are gone:', reason);
    lifecycle.quit();
  });

  function comeForward(launch?: Launch): void {
    mainWindow.focusMainWindow();
    if (launch) openNamedFile(launch);
  }
  /** A double-click on an encrypted file starts the client with it. */
  function openNamedFile({ args, folder }: Launch): void {
    mainWindow.showFileEncryptionFor(ageFileFromArgs(args, folder));
  }
  return { lifecycle, comeForward };
}
