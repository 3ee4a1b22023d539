import type { PageHandlers, Services } from '../services.ts';
import type { MainWindow } from '../windows/mainWindow.ts';

/** What pages ask of the application itself. */
export function createApplicationRequests(
  { platform, settings, log, lifecycle }: Pick<Services, 'platform' | 'settings' | 'log' | 'lifecycle'>,
  version: string,
  mainWindow: Pick<MainWindow, 'window'>,
) {
  async function openWebSite(): Promise<void> {
    try {
      if (!settings.webSite) throw new Error('this installation names no web site');
      await platform.shell.openExternal(settings.webSite);
    } catch (error) {
      log.devError('openExternal failed:', error);
    }
  }

  return {
    handlers: {
      requests: {
        'get-port': () => settings.appPort,
        'get-secret': () => {
          if (settings.secret) return settings.secret;
          throw new Error('This installation has no shared secret. Its administrator has to set one.');
        },
        'get-app-version': () => version,
      },
      messages: {
        'trigger-restart': () => lifecycle.restart(),
        'close-main-window': () => mainWindow.window?.hide(),
        'open-external': () => void openWebSite(),
        'renderer-debug-log': (_from, entry) => log.devLog('[renderer]', entry),
      },
    } satisfies PageHandlers,
  };
}
