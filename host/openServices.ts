import type { BridgeHost, DesktopWindow } from '../platform/types.ts';
import { type BackendBridge, createBackendBridge } from './backend/bridge.ts';
import { resolveBackendCommand } from './backend/command.ts';
import { keepListsInOrder } from './backend/listOrder.ts';
import { engineFeatures } from './engineFeatures.ts';
import type { HostEnvironment } from './environment.ts';
import { createLifecycle } from './lifecycle.ts';
import { buildRendererAppUrl } from './pageAddress.ts';
import { openPrivateFolder, pageStorageDir, resolvePaths } from './paths.ts';
import { outdatedPushes } from './push/outdatedPushes.ts';
import type { Log, Services } from './services.ts';
import { loadSettings } from './settings.ts';

/** What the services need of the controllers that are made with them. */
interface Served {
  pages: Pick<BridgeHost, 'request' | 'message'>;
  /** Those that hear what the host tells every page. */
  windows(): Iterable<DesktopWindow>;
  beforeQuit(): void;
}

export async function openServices(
  { env, application, launch, openPlatform, relaunch, exit }: HostEnvironment,
  socketDirectory: string | null,
  log: Log,
  served: Served,
): Promise<Services & { backend: BackendBridge }> {
  const paths = resolvePaths(env, application, socketDirectory, log);
  try {
    openPrivateFolder(paths.appData);
  } catch (error) {
    log.devError('Settings cannot be kept:', error);
  }
  const settings = loadSettings(env, paths.installPrefix, application.development, log);

  const platform = await openPlatform({
    name: 'Orvex Client',
    icon: paths.resolveResourcePath('res', 'app_icon.png'),
    profileDir: pageStorageDir(paths.configHome),
    browser: settings.browser ?? undefined,
    features: engineFeatures(env, launch.args),
    bridge: { ...served.pages, outdates: outdatedPushes, externalLinks: settings.externalLinks },
  });
  const lifecycle = createLifecycle({ beforeQuit: served.beforeQuit, close: platform.close, relaunch, exit });
  const broadcastToRenderer: Services['broadcastToRenderer'] = (channel, payload) => {
    for (const window of served.windows()) if (!window.destroyed) window.send(channel, payload);
  };
  const backend = createBackendBridge({
    resolveCommand: () => resolveBackendCommand(env, application, paths.installPrefix),
    env,
    paths,
    log,
    lifecycle,
    broadcastToRenderer,
  });
  const page = {
    file: paths.resolveResourcePath('ui', 'dist', 'index.html'),
    devServer: settings.rendererDevServerUrl,
  };

  return {
    platform,
    paths,
    settings,
    log,
    backend: keepListsInOrder(backend),
    lifecycle,
    broadcastToRenderer,
    buildRendererAppUrl: (hash, query) => buildRendererAppUrl(page, hash, query),
  };
}
