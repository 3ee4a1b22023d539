import { type ChildProcess, fork, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { runtimeDir } from '../host/paths.ts';
import { findBrowser } from '../platform/browser.ts';
import { type RemoteControl, remoteControl } from './backend/control.ts';
import { installSimulation } from './backend/install.ts';
import { startVirtualDesktop } from './virtualDesktop.ts';

const MEASURED_MS = 5000;
const PATIENCE_MS = 30_000;

export interface ViewerSpeed {
  'pictures/s': number;
  /** From the other side's hand to this computer's canvas. */
  'median (ms)': number;
  /** Of the last second: more than that of all when a queue grows. */
  'median at the end (ms)': number;
}

export interface RemoteSpeed {
  /** Full-HD pictures of this computer's own screen that a viewer gets in a second. */
  captured: number;
  viewers: Record<string, ViewerSpeed>;
}

/** How fast remote sessions are, with a full-HD screen on both sides. The client must have been built. */
export async function measureRemote(): Promise<RemoteSpeed> {
  const home = mkdtempSync(join(tmpdir(), 'remote-'));
  const [simulation, desktop] = await Promise.all([
    installSimulation(home),
    startVirtualDesktop({ width: 1920, height: 1080 }),
  ]);
  const env = { ...desktop.env, ...simulation, XDG_RUNTIME_DIR: home };
  const host = fork(join(import.meta.dirname, 'hostProcess.ts'), { env, stdio: 'ignore' });
  const client = { ask: askPages(host), backend: remoteControl(runtimeDir(env)) };
  try {
    const captured = await measureCapture(client, env);
    const asPixels = await measureViewer(client, 'pixels');
    return { captured, viewers: { 'as pixels': asPixels, 'as H.264': await measureViewer(client, 'stream') } };
  } finally {
    const ended = new Promise((resolve) => host.once('exit', resolve));
    host.kill();
    await ended;
    await desktop.close();
    rmSync(home, { recursive: true, force: true });
  }
}

/** The answer of the first page whose address holds this part; undefined when there is none. */
type Ask = (page: string, expression: string) => Promise<unknown>;

interface Client {
  ask: Ask;
  backend: RemoteControl;
}

function askPages(host: ChildProcess): Ask {
  let lastId = 0;
  return (page, expression) => {
    lastId += 1;
    const id = lastId;
    host.send({ id, page, expression });
    return new Promise((resolve) => {
      host.on('message', function receive(answer: { id: number; value?: unknown }) {
        if (answer.id !== id) return;
        host.off('message', receive);
        resolve(answer.value);
      });
    });
  };
}

async function until(isSo: () => Promise<unknown>): Promise<void> {
  for (const deadline = Date.now() + PATIENCE_MS; !(await isSo()); await sleep(50)) {
    if (Date.now() > deadline) throw new Error(`This never came true: ${isSo}`);
  }
}

// ---- This computer's screen, seen by another one ----

const ALLOW = 'document.querySelector("[aria-modal] .settings-page__modal-btn--primary")?.click()';

async function measureCapture({ ask, backend }: Client, env: NodeJS.ProcessEnv): Promise<number> {
  await until(() => ask('#/app', 'document.querySelector(".app-navbar") !== null'));
  const motion = showMotion(env);
  const pictures = async () => (await backend.remoteSessions.captured())?.pictures ?? 0;
  await backend.remoteSessions.visit('screen', 'macos');
  await until(async () => {
    await ask('#/app', ALLOW);
    return (await pictures()) > 0;
  });
  await sleep(2000);

  const [before, began] = [await pictures(), performance.now()];
  await sleep(MEASURED_MS);
  const perSecond = ((await pictures()) - before) / ((performance.now() - began) / 1000);
  await backend.remoteSessions.hangUp();
  await motion.close();
  return perSecond;
}

/** Fills the screen with words that move. */
function showMotion(env: NodeJS.ProcessEnv) {
  const folder = mkdtempSync(join(tmpdir(), 'motion-'));
  writeFileSync(
    join(folder, 'page.html'),
    `<style>body { margin: 0; overflow: hidden; font: 18px sans-serif }
      p { width: 1900px; animation: up 20s linear infinite } @keyframes up { to { translate: 0 -1500px } }</style>
    <p>${'The quick brown fox jumps over the lazy dog. '.repeat(400)}</p>`,
  );
  const options = [`--app=file://${folder}/page.html`, `--user-data-dir=${folder}/profile`, '--no-first-run'];
  const place = ['--window-position=0,0', '--window-size=1920,1080'];
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  const browser = spawn(findBrowser(), [...options, ...place, ...asRoot], { env, stdio: 'ignore' });
  return {
    async close() {
      const ended = new Promise((resolve) => browser.once('exit', resolve));
      browser.kill();
      await ended;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

// ---- Another computer's screen, seen on this one ----

/** Notes how old each picture is when it has been drawn. */
const WATCH = `(() => {
  ages = [];
  const now = () => performance.timeOrigin + performance.now();
  const { prototype } = CanvasRenderingContext2D;
  const { putImageData, drawImage } = prototype;
  prototype.putImageData = function (image, ...place) {
    putImageData.call(this, image, ...place);
    const [red, green, blue] = image.data;
    ages.push((now() - red - green * 256 - blue * 65536) % 16777216);
  };
  prototype.drawImage = function (picture, ...place) {
    drawImage.call(this, picture, ...place);
    ages.push(now() - picture.timestamp / 1000);
  };
})()`;

async function measureViewer({ ask, backend }: Client, as: 'pixels' | 'stream'): Promise<ViewerSpeed> {
  await backend.remoteSessions.playFullHd(as);
  await until(() => ask('#/rdp/', 'document.querySelector(".session-window__live") !== null'));
  await sleep(2000);
  await ask('#/rdp/', WATCH);
  await sleep(MEASURED_MS);
  const ages = (await ask('#/rdp/', 'ages')) as number[];
  await backend.remoteSessions.hangUp();
  await until(async () => (await ask('#/rdp/', '1')) === undefined);

  const perSecond = Math.round(ages.length / (MEASURED_MS / 1000));
  return {
    'pictures/s': perSecond,
    'median (ms)': median(ages),
    'median at the end (ms)': median(ages.slice(-perSecond)),
  };
}

const median = (values: number[]): number => Math.round([...values].sort((a, b) => a - b)[values.length >> 1] ?? 0);
