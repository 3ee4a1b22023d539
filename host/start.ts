import type { Launch } from '../platform/instanceLock.ts';
import type { Platform, PlatformOptions } from '../platform/types.ts';
import { ageFileFromArgs } from '../tools/ageFileType.ts';
import { createControllers } from './controllers.ts';
import { createLog } from './log.ts';
import { registerChromeNativeHost } from './nativeMessagingHost.ts';
import { openServices } from './openServices.ts';
import { type Application, openSocketDirectory, resolvePaths } from './paths.ts';
import { deservesRelaunch } from './relaunch.ts';
import type { Lifecycle } from './services.ts';
import { acquireSingletonGuard } from './singletonGuard.ts';

/** What the host stands on; a test runs several hosts in one process. */
export interface HostEnvironment {
  env: NodeJS.ProcessEnv;
  application: Application;
  launch: Launch;
  /** The same for every launch by one user. */
  guardName: string;
  /** False when the client runs already; that instance then hears of this launch. */
  acquireInstanceLock(socket: string, launch: Launch, onLaterLaunch: (launch: Launch) => void): Promise<boolean>;
  openPlatform(options: PlatformOptions): Promise<Platform>;
  /** Starts the client again once this process has ended. */
  relaunch(): void;
  exit(code: number): void;
  /** For a client that cannot go on and has no window to say so. */
  tellFailure(reason: string): Promise<void>;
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
  const { env, application, launch, guardName, acquireInstanceLock } = environment;
  const log = createLog(application, env);
  const paths = resolvePaths(env, application, openSocketDirectory(env, log), log);
  const lock = paths.socketPath('instance');
  if (lock && !(await acquireInstanceLock(lock, launch, onOtherLaunch))) return null;
  // Anybody may knock at the guard; while there is the lock, the user's own later starts come to that.
  if (!(await acquireSingletonGuard(guardName, lock ? () => {} : onOtherLaunch))) return null;

  const services = await openServices(environment, paths, log, {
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
  const { platform, backend, lifecycle, broadcastToRenderer } = services;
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
  openNamedFile(launch);

  const tellResumed = () => broadcastToRenderer('system-resumed', { ts: Date.now() });
  platform.power.onResume(tellResumed);
  platform.power.onUnlock(tellResumed);
  void platform.lost.then(async (reason) => {
    log.logStartup(`the browser is gone (${reason})`);
    if (deservesRelaunch(env)) return lifecycle.restart();
    await environment.tellFailure(`The browser that shows its windows has ended: ${reason}`);
    lifecycle.quit(1);
  });

  function comeForward(launch?: Launch): void {
    // Whoever starts the client while it ends wants it back.
    if (lifecycle.isQuitting) {
      environment.relaunch();
      return;
    }
    mainWindow.focusMainWindow();
    if (launch) openNamedFile(launch);
  }
  /** A double-click on an encrypted file starts the client with it. */
  function openNamedFile({ args, folder }: Launch): void {
    mainWindow.showFileEncryptionFor(ageFileFromArgs(args, folder));
  }
  return { lifecycle, comeForward };
}
