import { type ChildProcess, fork } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { runtimeDir } from '../../host/paths.ts';
import { type RemoteControl, remoteControl } from '../backend/control.ts';
import { installSimulation } from '../backend/install.ts';
import { endProcess } from '../endProcess.ts';
import { startVirtualDesktop } from '../virtualDesktop.ts';
import { openBareWindow } from './bareWindow.ts';
import { median, percentile } from './percentile.ts';

const MEASURED_MS = 5000;
const PATIENCE_MS = 30_000;

interface ViewerSpeed {
  'pictures/s': number;
  /** The delay between sending a picture and drawing it. */
  'median (ms)': number;
  '95 % within (ms)': number;
  /** The delay during the last second. It is higher than the overall one when pictures queue up. */
  'median at the end (ms)': number;
}

interface RemoteSpeed {
  /** The number of full-HD pictures per second in which a viewer sees this computer's screen change. */
  captured: number;
  viewers: Record<string, ViewerSpeed>;
}

/** Measures remote sessions with a full-HD screen on both sides. The client must have been built. */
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
    await endProcess(host);
    await desktop.close();
    rmSync(home, { recursive: true, force: true });
  }
}

/** Evaluates an expression in the first page whose address contains `page`; undefined when there is none. */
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
    if (Date.now() > deadline) throw new Error(`Timed out waiting for ${isSo}`);
  }
}

// ---- This computer's screen, seen by another one ----

const ALLOW = 'document.querySelector("[aria-modal] .settings-page__modal-btn--primary")?.click()';

async function measureCapture({ ask, backend }: Client, env: NodeJS.ProcessEnv): Promise<number> {
  await until(() => ask('#/app', 'document.querySelector(".app-navbar") !== null'));
  const motion = showMotion(env);
  const pictures = async () => (await backend.remoteSessions.captured())?.changes ?? 0;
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

/** Fills the screen with moving text. */
function showMotion(env: NodeJS.ProcessEnv) {
  const folder = mkdtempSync(join(tmpdir(), 'motion-'));
  writeFileSync(
    join(folder, 'page.html'),
    `<style>body { margin: 0; overflow: hidden; font: 18px sans-serif }
      p { width: 1900px; animation: up 20s linear infinite } @keyframes up { to { translate: 0 -1500px } }</style>
    <p>${'The quick brown fox jumps over the lazy dog. '.repeat(400)}</p>`,
  );
  const place = ['--window-position=0,0', '--window-size=1920,1080'];
  const browser = openBareWindow(join(folder, 'page.html'), join(folder, 'profile'), env, place);
  return {
    async close() {
      await endProcess(browser);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

// ---- Another computer's screen, seen on this one ----

/** Records the age of each picture when it is drawn. */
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
    '95 % within (ms)': percentile(ages, 0.95),
    'median at the end (ms)': median(ages.slice(-perSecond)),
  };
}
