import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterEach, beforeEach, expect, test } from 'vitest';

let folder: string;
const started: ChildProcess[] = [];
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'instance-'));
});
afterEach(() => {
  for (const child of started.splice(0)) child.kill('SIGKILL');
  rmSync(folder, { recursive: true, force: true });
});

const PROGRAM = `
  const { acquireInstanceLock } = await import(${JSON.stringify(join(import.meta.dirname, 'instanceLock.ts'))});
  const say = (what) => console.log(JSON.stringify(what));
  const launch = { args: process.argv.slice(1), folder: process.cwd() };
  const first = await acquireInstanceLock(process.env.LOCK, launch, say);
  say(first);
  if (first) setInterval(() => {}, 1000);
`;

/** Starts a process that acquires the lock, and returns its answers one by one. */
function start(...args: string[]) {
  const child = spawn(process.execPath, ['--input-type=module', '--eval', PROGRAM, '--', ...args], {
    cwd: folder,
    env: { ...process.env, LOCK: join(folder, 'lock') },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  started.push(child);
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]();
  return { child, answer: async (): Promise<unknown> => JSON.parse((await lines.next()).value ?? 'null') };
}

test('a later start passes on its arguments and its folder once, and is refused', async () => {
  const first = start();
  expect(await first.answer()).toBe(true);
  for (const args of [['letter.age', '--later'], ['other.age']]) {
    expect(await start(...args).answer()).toBe(false);
    expect(await first.answer()).toEqual({ args, folder });
  }
});

test('a later start takes over if the running instance ends without an answer', async () => {
  const first = start();
  expect(await first.answer()).toBe(true);
  first.child.kill('SIGSTOP');
  const second = start();
  setTimeout(() => first.child.kill('SIGKILL'), 1000);
  expect(await second.answer()).toBe(true);
});

test('only one of several simultaneous starts succeeds, even after an instance was killed', async () => {
  const killed = start();
  expect(await killed.answer()).toBe(true);
  killed.child.kill('SIGKILL');
  await new Promise((resolve) => killed.child.once('exit', resolve));

  const answers = await Promise.all([start(), start(), start(), start()].map((one) => one.answer()));
  expect(answers.filter((answer) => answer === true)).toHaveLength(1);
});
