import { chmodSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { BackendCommand } from './backend/command.ts';
import type { Services } from './services.ts';

const NATIVE_HOST_NAME = 'com.orvex.password_vault';
/** The id of the extension in the browsers' store. */
const EXTENSION_PRODUCTION_ID = 'bdfhjlnpacegikmobdfhjlnpacegikmo';
const CHROMIUM_CONFIG_DIRS = [
  'google-chrome',
  'google-chrome-beta',
  'google-chrome-unstable',
  'chromium',
  'microsoft-edge',
  'BraveSoftware/Brave-Browser',
  'BraveSoftware/Brave-Origin',
  'vivaldi',
  'net.imput.helium',
];

/**
 * Lets the password vault's browser extension start the backend as its native messaging host. The files are rewritten
 * at every start, to follow updates and to include new browsers.
 */
export function registerChromeNativeHost(
  { paths, settings, log }: Pick<Services, 'paths' | 'settings' | 'log'>,
  backend: BackendCommand,
): void {
  const launcher = join(paths.appData, 'native-host', 'orvex-native-host');
  mkdirSync(dirname(launcher), { recursive: true, mode: 0o700 });
  writeWithMode(launcher, nativeHostLauncherScript(backend), 0o755);

  const manifest = {
    name: NATIVE_HOST_NAME,
    description: 'Orvex Password Vault Native Host',
    path: launcher,
    type: 'stdio',
    allowed_origins: nativeHostOrigins(settings.extensionIds),
  };
  for (const browser of CHROMIUM_CONFIG_DIRS) {
    const folder = join(paths.configHome, browser);
    if (!existsSync(folder)) continue;
    try {
      const hosts = join(folder, 'NativeMessagingHosts');
      mkdirSync(hosts, { recursive: true });
      writeWithMode(join(hosts, `${NATIVE_HOST_NAME}.json`), `${JSON.stringify(manifest, null, 2)}\n`, 0o644);
    } catch (error) {
      log.devError(`Could not register the Chrome extension's host for ${browser}:`, error);
    }
  }
  log.devLog('Chrome extension native host registered:', launcher);
}

function nativeHostOrigins(extensionIds: string[]): string[] {
  const further = extensionIds
    .map((id) => id.trim())
    .filter((id) => /^[a-p]{32}$/.test(id) && id !== EXTENSION_PRODUCTION_ID);
  return [EXTENSION_PRODUCTION_ID, ...further].map((id) => `chrome-extension://${id}/`);
}

function nativeHostLauncherScript({ command, args, cwd, frozen }: BackendCommand): string {
  const words = frozen ? [command, 'native-host'] : [command, ...args.slice(0, -1), join(cwd, 'native_host.py')];
  return `#!/bin/sh
# The browser extension's native host. Written by Orvex Client at every start.
export PYTHONUTF8=1 PYTHONIOENCODING=utf-8
exec ${words.map(shellQuote).join(' ')} "$@"
`;
}

function shellQuote(value: string): string {
  return `'${value.replaceAll("'", `'\\''`)}'`;
}

/** Also sets the mode of an existing file. */
function writeWithMode(path: string, content: string, mode: number): void {
  writeFileSync(path, content, { mode });
  chmodSync(path, mode);
}
