import { join } from 'node:path';
import { EXTERNAL_LINK_KEYS } from '../contract/index.ts';
import { recordOf } from './fields.ts';
import { readJsonFile } from './jsonFile.ts';
import type { Log, Settings } from './services.ts';

/**
 * `settings.json` in the installation's folder. Every field may be missing; the environment variable
 * named beside a field wins over it.
 */
export interface InstallationSettings {
  /** ORVEX_SECRET: shared with the backend, which expects it in the header `X-Secret-Key`. */
  secret?: string;
  /**
   * ORVEX_TOOL_PASS_PHRASE: opens what the tools sealed while there was no secret, and seals as long as there is none.
   */
  toolPassPhrase?: string;
  /** The product's web site, opened from the client. */
  webSite?: string;
  /** The addresses behind the client's links to the web, by the names in `EXTERNAL_LINK_KEYS`. */
  externalLinks?: Record<string, string>;
  /**
   * The web site that the network diagnostics try to reach. It answers plain http by a redirect to its own secure
   * address, and names below it that were never given out do not exist.
   */
  referenceSite?: string;
  /** ORVEX_EXTENSION_IDS, separated by commas: more browser extensions that may use the password vault. */
  extensionIds?: string[];
  /** The browser that draws the client's windows; without it, the first known one on PATH. */
  browser?: string;
}

export const SETTINGS_FILE = 'settings.json';
const DEFAULT_APP_PORT = 8057;

export function loadSettings(env: NodeJS.ProcessEnv, installPrefix: string, development: boolean, log: Log): Settings {
  const path = join(installPrefix, SETTINGS_FILE);
  const file = recordOf(readJsonFile(path, (error) => log.devError(`Could not read ${path}:`, error))) ?? {};
  const links = recordOf(file.externalLinks) ?? {};
  const settings: Settings = {
    development,
    secret: env.ORVEX_SECRET || toText(file.secret),
    toolPassPhrase: env.ORVEX_TOOL_PASS_PHRASE || toText(file.toolPassPhrase),
    appPort: Number(env.ORVEX_APP_PORT) || DEFAULT_APP_PORT,
    webSite: toWebAddress(file.webSite),
    externalLinks: Object.fromEntries(
      EXTERNAL_LINK_KEYS.flatMap((key) => {
        const address = toWebAddress(links[key]);
        return address ? [[key, address]] : [];
      }),
    ),
    referenceSite: toHostName(file.referenceSite),
    rendererDevServerUrl: env.RENDERER_DEV_SERVER_URL || null,
    extensionIds: env.ORVEX_EXTENSION_IDS ? env.ORVEX_EXTENSION_IDS.split(',') : toTexts(file.extensionIds),
    browser: toText(file.browser),
  };
  if (!settings.secret) {
    log.devError(`No shared secret: set "secret" in ${path} or ORVEX_SECRET. Most calls to the backend will fail.`);
  }
  return settings;
}

function toText(value: unknown): string | null {
  return typeof value === 'string' && value ? value : null;
}
function toTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((one) => typeof one === 'string') : [];
}
function toWebAddress(value: unknown): string | null {
  const text = toText(value);
  return text && /^https?:\/\//i.test(text) ? text : null;
}
function toHostName(value: unknown): string | null {
  const address = toWebAddress(value);
  return address && URL.canParse(address) ? new URL(address).hostname : null;
}
