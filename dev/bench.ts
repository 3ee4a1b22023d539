/**
 * `npm run bench`: the time from the start of the client to its first painted page, and the memory it takes,
 * beside a bare window of the same browser, which is the least that any page costs; then the speed of pictures, on their
 * way to a page and in remote sessions.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { findBrowser } from '../platform/browser.ts';
import { measurePictures } from '../platform/testing/measurePictures.ts';
import { installSimulation } from './backend/install.ts';
import { measureRemote } from './measureRemote.ts';
import { watchScreen } from './screenWatch.ts';
import { startVirtualDesktop } from './virtualDesktop.ts';

const ROUNDS = Number(process.argv[2]) || 7;
/** So small that a main window covers its middle, wherever it stands. */
const SCREEN = { width: 640, height: 700 };
const SETTLING_MS = 4000;
/** A program that has painted nothing by then never will. */
const GIVE_UP_MS = 30_000;
const CLIENT = join(import.meta.dirname, '../build/app/orvex-client');

interface Round {
  'first page (ms)': number;
  'browser (MB)': number;
  'host (MB)': number;
}

await import('./build.ts');
const home = mkdtempSync(join(tmpdir(), 'bench-'));
const simulation = await installSimulation(home);
writeFileSync(
  join(home, 'bare.html'),
  '<title>Bare</title><h1 style="margin: 240px 40px">A page with nothing but words</h1>',
);

const desktop = await startVirtualDesktop(SCREEN);
const screen = await watchScreen(desktop.env.DISPLAY ?? '');
const env = { ...desktop.env, ...simulation, XDG_RUNTIME_DIR: home };

const bareWindow = [
  `--app=file://${home}/bare.html`,
  `--user-data-dir=${home}/bare`,
  '--window-size=500,600',
  '--no-first-run',
  ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
];
const starts: Record<string, () => ChildProcess> = {
  'Orvex Client': () => spawn(CLIENT, { env, stdio: 'ignore' }),
  'bare window': () => spawn(findBrowser(), bareWindow, { env, stdio: 'ignore' }),
};
const rounds: Record<string, Round[]> = { 'Orvex Client': [], 'bare window': [] };
try {
  // The first round of each fills the caches and does not count.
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
  const ended = new Promise((resolve) => program.once('exit', resolve));
  if (!(await screen.painted(GIVE_UP_MS))) {
    program.kill();
    throw new Error(`${name} has painted nothing within ${GIVE_UP_MS / 1000} s.`);
  }
  const firstPage = performance.now() - began;
  await sleep(SETTLING_MS);
  const processes = family(program.pid ?? 0);
  program.kill();
  await ended;
  await screen.empty();

  const megabytes = (part: Process['part']) =>
    processes.filter((one) => one.part === part).reduce((sum, one) => sum + one.kilobytes, 0) / 1024;
  return { 'first page (ms)': firstPage, 'browser (MB)': megabytes('browser'), 'host (MB)': megabytes('host') };
}

interface Process {
  part: 'host' | 'backend' | 'browser';
  /** What the host has in memory; of a browser's processes, which have much in common, each one's share. */
  kilobytes: number;
}

/** The process and all that it started. */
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
    return []; // It has ended meanwhile.
  }
}

function medians(results: Round[]): Record<string, number> {
  const names = Object.keys(results[0] ?? {}) as (keyof Round)[];
  return Object.fromEntries(
    names.map((name) => {
      const values = results.map((result) => result[name]).sort((a, b) => a - b);
      return [name, Math.round(values[values.length >> 1] ?? 0)];
    }),
  );
}
