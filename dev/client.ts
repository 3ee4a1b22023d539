import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { build } from 'vite';
import { runtimeDir } from '../host/paths.ts';
import { type RemoteControl, remoteControl } from './backend/control.ts';
import { installSimulation } from './backend/install.ts';
import type { SceneName } from './backend/scenes.ts';
import { startOwnHost } from './ownHost.ts';
import { startVirtualDesktop, type VirtualDesktop } from './virtualDesktop.ts';
import { driveWindow, type WindowDriver } from './windowDriver.ts';

/** The whole client at work: the real host and browser, on a desktop of its own and the simulated backend. */
export interface RunningClient {
  readonly main: WindowDriver;
  readonly backend: RemoteControl;
  readonly desktop: VirtualDesktop;
  /** Every window that the client has open, the main window first. */
  windows(): WindowDriver[];
  /** Leads the main window to a page by the name in its address: "network", "profile", "widgets". */
  open(page: string): Promise<void>;
  close(): Promise<void>;
}

export interface ClientOptions {
  scene?: SceneName;
  /** Begins with the introduction, as on a new computer. */
  introduction?: boolean;
}

const SOURCE = join(import.meta.dirname, '..');

export async function startClient({
  scene = 'account',
  introduction = false,
}: ClientOptions = {}): Promise<RunningClient> {
  const home = mkdtempSync(join(tmpdir(), 'client-'));
  const clean = () => rmSync(home, { recursive: true, force: true });
  // For a script that fails before it closes the client.
  process.once('exit', clean);
  const [desktop, simulation] = await Promise.all([
    startVirtualDesktop(),
    installSimulation(home, scene),
    buildPages(home),
  ]);
  // The browser, the mouse and the keyboard find their display by the environment of this process.
  Object.assign(process.env, desktop.env);
  const env = { ...desktop.env, ...simulation, XDG_RUNTIME_DIR: home };
  let exited = () => {};
  const exit = new Promise<void>((resolve) => {
    exited = resolve;
  });
  const host = await startOwnHost(env, { folder: SOURCE, resources: home }, exited);

  const opened = () => host.windows().map(driveWindow);
  const [main] = opened();
  if (!main) throw new Error('The client opened no window.');
  if (!introduction) await skipIntroduction(main);

  return {
    main,
    backend: remoteControl(runtimeDir(env)),
    desktop,
    windows: opened,
    async open(page) {
      await main.waitFor('.app-navbar');
      await main.window.run(`location.hash = ${JSON.stringify(`#/app/${page}`)}`);
    },
    async close() {
      host.quit();
      await exit;
      await desktop.close();
      clean();
    },
  };
}

/** For looking at a page: starts the client, opens the page, and saves a picture of the main window. */
export async function takePicture(page: string, file: string, scene: SceneName): Promise<void> {
  const client = await startClient({ scene });
  // Some scenes hold the client at its start; that is then the picture.
  await client.open(page).catch(() => {});
  await sleep(1000);
  await client.main.screenshot(file);
  await client.close();
}

/** The page bundle, in a folder of this client's own: somebody may build it anew while the client runs. */
async function buildPages(resources: string): Promise<void> {
  await build({
    configFile: join(SOURCE, 'vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: join(resources, 'ui/dist'), chunkSizeWarningLimit: Number.POSITIVE_INFINITY },
  });
}

/** What a user has seen on earlier days. */
async function skipIntroduction({ window, waitFor }: WindowDriver): Promise<void> {
  await waitFor('#root');
  await window.run(`
    for (const key of ['intro.completed.v1', 'privacyNotice.seen.v2']) localStorage.setItem('orvex.' + key, 'true');
    localStorage.setItem('orvex.tips.dismissed.v1', '["home","network","security","settings","widgets"]');
    sessionStorage.setItem('orvex.launch.played.v1', 'true');
  `);
  window.reload();
}
