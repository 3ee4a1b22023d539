import type { BrowserOptions, ScaledBrowser } from '../platform/browser.ts';
import type { Launch } from '../platform/instanceLock.ts';
import type { Platform, PlatformOptions } from '../platform/types.ts';
import { engineFeatures } from './engineFeatures.ts';
import { createLog } from './log.ts';
import { buildRendererAppUrl } from './pageAddress.ts';
import { type Application, openSocketDirectory, pageStorageDir, resolvePaths } from './paths.ts';
import type { Lifecycle } from './services.ts';
import { loadSettings } from './settings.ts';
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
  startBrowser(options: BrowserOptions): ScaledBrowser;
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
  const sockets = openSocketDirectory(env, log);
  const paths = resolvePaths(env, application, sockets, log);
  const lock = paths.socketPath('instance');
  if (lock && !(await acquireInstanceLock(lock, launch, onOtherLaunch))) return null;
  // Anybody may knock at the guard; while there is the lock, the user's own later starts come to that.
  if (!(await acquireSingletonGuard(guardName, lock ? () => {} : onOtherLaunch))) return null;

  const settings = loadSettings(env, paths.installPrefix, application.development, log);
  const page = {
    file: paths.resolveResourcePath('ui', 'dist', 'index.html'),
    devServer: settings.rendererDevServerUrl,
  };
  const browser = environment.startBrowser({
    program: settings.browser ?? undefined,
    profileDir: pageStorageDir(paths.configHome, sockets),
    features: engineFeatures(env, launch.args),
    firstPage: buildRendererAppUrl(page),
  });
  // Nothing takes as long as the browser: the rest of the host is read while it starts.
  const { runHost } = await import('./run.ts');
  return runHost(environment, {
    log,
    paths,
    settings,
    browser,
    buildRendererAppUrl: (hash, query) => buildRendererAppUrl(page, hash, query),
  });
}
