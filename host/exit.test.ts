import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('the process ends even if a file is never read', () => {
  const folder = mkdtempSync(join(tmpdir(), 'exit-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const stuck = join(folder, 'stuck');
  execFileSync('mkfifo', [stuck]);
  const program = `import { readFile } from 'node:fs';
    import { exit } from '${join(import.meta.dirname, 'exit.ts')}';
    if (process.argv[1]) readFile(process.argv[1], () => {});
    exit(3);`;
  const run = (...args: string[]) =>
    spawnSync(process.execPath, ['--input-type=module', '--eval', program, ...args], { timeout: 20_000 });
  expect(run()).toMatchObject({ status: 3 });
  expect(run(stuck)).toMatchObject({ signal: 'SIGKILL' });
});
