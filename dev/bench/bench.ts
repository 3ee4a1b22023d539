/**
 * `npm run bench` measures the time until the client's first page is painted, and its memory, compared with an empty
 * window of the same browser. It also measures how fast pictures reach a page, both over the bridge alone and in remote
 * sessions.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { installSimulation } from '../backend/install.ts';
import { endProcess } from '../endProcess.ts';
import { startVirtualDesktop } from '../virtualDesktop.ts';
import { openBareWindow } from './bareWindow.ts';
import { measurePictures } from './measurePictures.ts';
import { measureRemote } from './measureRemote.ts';
import { median } from './percentile.ts';
import { watchScreen } from './screenWatch.ts';

const ROUNDS = Number(process.argv[2]) || 7;
/** So small that the main window always covers the middle. */
const SCREEN = { width: 640, height: 700 };
const SETTLING_MS = 4000;
/** A program that has not painted anything by then is considered broken. */
const GIVE_UP_MS = 30_000;
const CLIENT = join(import.meta.dirname, '../../build/app/orvex-client');

interface Round {
  'first page (ms)': number;
  'browser (MB)': number;
  'host (MB)': number;
}

await import('../build.ts');
const home = mkdtempSync(join(tmpdir(), 'bench-'));
const simulation = await installSimulation(home);
writeFileSync(
  join(home, 'bare.html'),
  '<title>Bare</title><h1 style="margin: 240px 40px">A page with nothing but words</h1>',
);

const desktop = await startVirtualDesktop(SCREEN);
const screen = await watchScreen(desktop.env.DISPLAY ?? '');
const env = { ...desktop.env, ...simulation, XDG_RUNTIME_DIR: home };

const starts: Record<string, () => ChildProcess> = {
  'Orvex Client': () => spawn(CLIENT, { env, stdio: 'ignore' }),
  'bare window': () => openBareWindow(`${home}/bare.html`, `${home}/bare`, env, ['--window-size=500,600']),
};
const rounds: Record<string, Round[]> = { 'Orvex Client': [], 'bare window': [] };
try {
  // The first round of each program only fills the caches.
  for (let round = 0; round <= ROUNDS; round += 1) {
    for (const [name, start] of Object.entries(starts)) {
      const result = await measure(name, start);
      if (round > 0) rounds[name]?.push(result);
    }
  }
} finally {
  screen.close();
  await desktop.close();
  rmSync(home, { recursive: true, force: true });
}

console.log(`Medians of ${ROUNDS} rounds`);
console.table(Object.fromEntries(Object.entries(rounds).map(([name, results]) => [name, medians(results)])));

const { toPage, toHost } = await measurePictures();
console.log(`Full-HD pictures through the page bridge: ${toPage.toFixed()}/s to a page, ${toHost.toFixed()}/s back`);

const { captured, viewers } = await measureRemote();
console.log(
  `Remote sessions in full HD, of 30 pictures/s: this computer's screen goes out at ${captured.toFixed()}/s,`,
);
console.log("and another one's reaches the viewer's canvas");
console.table(viewers);

async function measure(name: string, start: () => ChildProcess): Promise<Round> {
  const began = performance.now();
  const program = start();
  if (!(await screen.painted(GIVE_UP_MS))) {
    program.kill();
    throw new Error(`${name} did not paint anything within ${GIVE_UP_MS / 1000} s.`);
  }
  const firstPage = performance.now() - began;
  await sleep(SETTLING_MS);
  const processes = family(program.pid ?? 0);
  await endProcess(program);
  await screen.empty();

  const megabytes = (part: Process['part']) =>
    processes.filter((one) => one.part === part).reduce((sum, one) => sum + one.kilobytes, 0) / 1024;
  return { 'first page (ms)': firstPage, 'browser (MB)': megabytes('browser'), 'host (MB)': megabytes('host') };
}

interface Process {
  part: 'host' | 'backend' | 'browser';
  /** The resident memory of the host, but the proportional share for the browser, whose processes share much of it. */
  kilobytes: number;
}

/** The process and all of its descendants. */
function family(pid: number): Process[] {
  const read = (file: string) => readFileSync(`/proc/${pid}/${file}`, 'utf8');
  try {
    const command = read('cmdline');
    const part = command.includes('orvex-backend') ? 'backend' : command.includes('host/main.js') ? 'host' : 'browser';
    const kilobytes = Number(
      (part === 'browser' ? /^Pss:\s+(\d+)/m : /^Rss:\s+(\d+)/m).exec(read('smaps_rollup'))?.[1],
    );
    const children = readdirSync(`/proc/${pid}/task`).flatMap(
      (task) => read(`task/${task}/children`).match(/\d+/g) ?? [],
    );
    return [{ part, kilobytes }, ...children.flatMap((child) => family(Number(child)))];
  } catch {
    return []; // The process has ended in the meantime.
  }
}

function medians(results: Round[]): Record<string, number> {
  const names = Object.keys(results[0] ?? {}) as (keyof Round)[];
  return Object.fromEntries(names.map((name) => [name, median(results.map((result) => result[name]))]));
}
