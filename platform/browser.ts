import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectDevTools, type DevTools } from './devtools.ts';
import { PlatformError } from './platformError.ts';

const KNOWN_BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The first known browser on PATH. */
export function findBrowser(): string {
  const folders = (process.env.PATH ?? '').split(':').filter(Boolean);
  const found = KNOWN_BROWSERS.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram);
  if (found) return found;
  throw new PlatformError(`No browser found. Install Chromium (looked for ${KNOWN_BROWSERS.join(', ')} on PATH).`);
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export interface Browser {
  readonly devTools: DevTools;
  /** Resolves when the browser's process has ended, whoever ended it. */
  readonly ended: Promise<string>;
  close(): Promise<void>;
}

export interface BrowserOptions {
  program: string;
  profileDir: string;
  /** Marks this browser's windows on the display. */
  windowClass: string;
  scale: number;
  features: string[];
}

/** What the browser's first window shows until it is put to use. */
export const START_PAGE = 'data:text/html,';

const PROFILE_RELEASE_MS = 5000;
const CLOSE_MS = 3000;

/** Starts the browser, with one window. */
export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  writePreferences(options.profileDir);
  const deadline = Date.now() + PROFILE_RELEASE_MS;
  for (;;) {
    const child = spawn(options.program, browserArguments(options), {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    });
    const ended = endOf(child);
    const devTools = connectDevTools(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const end = await Promise.race([
      devTools.browser.send('Browser.getVersion').then(
        () => null,
        () => ended,
      ),
      ended,
    ]);
    if (end === null) {
      // The client's own pages are files; a page from the web still has to ask.
      const permission = { name: 'clipboard-read' };
      devTools.browser.tell('Browser.setPermission', { origin: 'file://', permission, setting: 'granted' });
      return { devTools, ended, close: () => closeBrowser(devTools, child, ended) };
    }
    // A browser of an earlier run may still be closing; until then it keeps the profile to itself.
    if (child.exitCode !== 0 || Date.now() > deadline) throw new PlatformError(`The browser did not start: ${end}.`);
    await sleep(100);
  }
}

function browserArguments({ profileDir, windowClass, scale, features }: BrowserOptions): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileDir}`,
    `--app=${START_PAGE}`,
    `--class=${windowClass}`,
    `--force-device-scale-factor=${scale}`,
    // Positions and docking need X11; under Wayland this is XWayland.
    '--ozone-platform=x11',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-extensions',
    '--disable-sync',
    // The browser would first ask for the password of the user's wallet or keyring, and show no page until then.
    '--password-store=basic',
    // Hidden pages keep the pace of their timers.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    // A page that comes back from the cache would find its bridge closed.
    '--disable-features=BackForwardCache,Translate,MediaRouter',
    ...(features.length > 0 ? [`--enable-features=${features.join(',')}`] : []),
    // The page bundle fetches its own files.
    '--allow-file-access-from-files',
    // The sandbox does not work as root; --test-type hides the bar that complains of its absence.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

const PREFERENCES = {
  browser: { custom_chrome_frame: false },
  // With the desktop's own theme, the browser gives windows their frame back whenever that changes.
  extensions: { theme: { system_theme: 0 } },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

function writePreferences(profileDir: string) {
  const folder = join(profileDir, 'Default');
  const file = join(folder, 'Preferences');
  let stored: Record<string, unknown> = {};
  try {
    stored = JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown>;
  } catch {
    // The first start, or a file that the browser would not read either.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  const wanted = Object.entries(PREFERENCES).map(([key, value]) => {
    const old = stored[key];
    return [key, typeof value === 'object' && typeof old === 'object' ? { ...old, ...value } : value];
  });
  writeFileSync(file, JSON.stringify({ ...stored, ...Object.fromEntries(wanted) }), { mode: 0o600 });
}

function endOf(child: ChildProcess): Promise<string> {
  return new Promise((resolve) => {
    child.once('error', (error) => resolve(error.message));
    child.once('exit', (code, signal) => resolve(signal ?? `exit code ${code}`));
  });
}

async function closeBrowser(devTools: DevTools, child: ChildProcess, ended: Promise<string>) {
  devTools.browser.tell('Browser.close');
  const late = setTimeout(() => child.kill('SIGKILL'), CLOSE_MS);
  await ended;
  clearTimeout(late);
}
