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
  /** Without it, the first known one on PATH. */
  program?: string | undefined;
  /** Where the pages' web storage lives. */
  profileDir: string;
  /** Features of the web engine to switch on. */
  features?: string[];
  /** What the first window is going to show; the browser loads it while it starts. */
  firstPage?: string;
}

/** The browser that draws the client's windows, at the scale of the display. */
export interface ScaledBrowser {
  /** Marks its windows on the display. */
  readonly windowClass: string;
  readonly firstPage: string;
  /** The one that runs at this scale, or is about to; one that runs at another ends first. */
  at(scale: number): Promise<Browser>;
  /** Another one, without any window. */
  unseen(switches: string[]): Promise<Browser>;
  close(): Promise<void>;
}

/** Shown by a first window that nobody has a page for yet. */
export const START_PAGE = 'data:text/html,';

const PROFILE_RELEASE_MS = 5000;
const CLOSE_MS = 3000;

/**
 * Starts the browser at once, at the scale that the display had last time: it takes so long that all else can get
 * ready meanwhile, and the display too can be asked by then. The very first start waits for that answer.
 */
export function startBrowser(options: BrowserOptions): ScaledBrowser {
  const { profileDir, firstPage = START_PAGE, features = [], program = findBrowser() } = options;
  const windowClass = `${process.pid}-${performance.now()}`;
  const scaleFile = join(profileDir, 'display-scale');
  let stop = new AbortController();
  const launch = (at: number) => {
    stop = new AbortController();
    const role = withWindows(firstPage, windowClass, at);
    const launched = launchBrowser({ program, profileDir, features, role, signal: stop.signal });
    launched.catch(() => {});
    return launched;
  };
  const close = async (started: Promise<Browser> | null) => {
    // It may hang before it can be told anything.
    const late = setTimeout(() => stop.abort(), CLOSE_MS);
    const browser = await started?.catch(() => null);
    clearTimeout(late);
    await browser?.close();
  };

  let scale = readScale(scaleFile);
  let running = scale ? launch(scale) : null;
  return {
    windowClass,
    firstPage,
    at(wanted) {
      if (running && scale === wanted) return running;
      scale = wanted;
      running = close(running).then(() => launch(wanted));
      void running.then(() => writeFileSync(scaleFile, String(wanted))).catch(() => {});
      return running;
    },
    unseen: (switches) =>
      launchBrowser({
        program,
        profileDir: join(profileDir, 'Unseen'),
        features,
        role: ['--headless=new', ...switches],
        // Some switches name things by what the browser calls them.
        env: { LANGUAGE: 'en' },
      }),
    close: () => close(running),
  };
}

function readScale(file: string): number | undefined {
  try {
    return Number(readFileSync(file, 'utf8')) || undefined;
  } catch {
    return undefined;
  }
}

interface LaunchOptions {
  program: string;
  profileDir: string;
  features: string[];
  /** What sets a browser with windows apart from one without. */
  role: string[];
  env?: NodeJS.ProcessEnv;
  /** Ends it by force while it starts. */
  signal?: AbortSignal;
}

async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  writePreferences(options.profileDir);
  const deadline = Date.now() + PROFILE_RELEASE_MS;
  for (;;) {
    const child = spawn(options.program, browserArguments(options), {
      env: { ...process.env, ...options.env },
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      signal: options.signal,
      killSignal: 'SIGKILL',
    });
    const ended = endOf(child);
    const lastWords = followOutput(child.stderr as Readable);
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
    if (child.exitCode !== 0 || Date.now() > deadline)
      throw new PlatformError(`The browser did not start: ${lastWords() || `${end}.`}`);
    await sleep(100);
  }
}

const withWindows = (firstPage: string, windowClass: string, scale: number): string[] => [
  `--app=${firstPage}`,
  `--class=${windowClass}`,
  `--force-device-scale-factor=${scale}`,
  // Positions and docking need X11; under Wayland this is XWayland.
  '--ozone-platform=x11',
];

function browserArguments({ profileDir, features, role }: LaunchOptions): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileDir}`,
    ...role,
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
  const preferences = JSON.stringify({ ...stored, ...Object.fromEntries(wanted) });
  // The browser writes them too, and a full disk would leave nothing of them.
  if (preferences !== JSON.stringify(stored)) writeFileSync(file, preferences, { mode: 0o600 });
}

function endOf(child: ChildProcess): Promise<string> {
  return new Promise((resolve) => {
    child.once('error', (error) => resolve(error.message));
    child.once('exit', (code, signal) => resolve(signal ?? `exit code ${code}`));
  });
}

/** Gives the last line so far, without the place in the browser's code that stands before it. */
function followOutput(output: Readable): () => string {
  let tail = '';
  output.setEncoding('utf8').on('data', (text: string) => {
    tail = (tail + text).slice(-2000);
  });
  return () => (tail.trim().split('\n').at(-1) ?? '').replace(/^\[.*?\] /, '');
}

async function closeBrowser(devTools: DevTools, child: ChildProcess, ended: Promise<string>) {
  devTools.browser.tell('Browser.close');
  const late = setTimeout(() => child.kill('SIGKILL'), CLOSE_MS);
  await ended;
  clearTimeout(late);
}
