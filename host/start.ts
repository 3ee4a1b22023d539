import { join } from 'node:path';
import type { Launch } from '../platform/instanceLock.ts';
import { ageFileFromArgs } from '../tools/file-encryption.ts';
import { createControllers } from './controllers.ts';
import type { HostEnvironment } from './environment.ts';
import { createLog } from './log.ts';
import { registerChromeNativeHost } from './nativeMessagingHost.ts';
import { openServices } from './openServices.ts';
import { appDataDir, openSocketDirectory } from './paths.ts';
import type { Lifecycle } from './services.ts';
import { acquireSingletonGuard } from './singletonGuard.ts';

/** A browser that ends sooner after the start would do so again. */
const LASTING_MS = 60_000;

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
  const log = createLog(application, join(appDataDir(env), 'log', 'renderer.log'));
  const sockets = openSocketDirectory(env, log);
  if (sockets && !(await acquireInstanceLock(join(sockets, 'instance'), launch, onOtherLaunch))) return null;
  if (!(await acquireSingletonGuard(guardName, onOtherLaunch))) return null;

  const services = await openServices(environment, sockets, log, {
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
  const { appearance, mainWindow, toolWindows, tray, pushSockets, pushRouter, incomingTransfers, pages } =
    createControllers(services);

  void pushRouter.startDataSocketServer();
  void pushRouter.startVpnStatusSocketServer();
  void incomingTransfers.startQkdPromptSocketServer();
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
  void platform.lost.then((reason) => {
    log.logStartup(`the browser is gone (${reason})`);
    if (performance.now() > LASTING_MS) lifecycle.restart();
    else lifecycle.quit(1);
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
