import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('a client that starts again finds the file that it was started with', () => {
  const folder = mkdtempSync(join(tmpdir(), 'relaunch-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, 'program.mjs');
  writeFileSync(
    program,
    `import { readFileSync } from 'node:fs';
    import { relaunch } from '${join(import.meta.dirname, 'relaunch.ts')}';
    if (process.env.ORVEX_SECOND_TRY) console.log(readFileSync(process.argv[2], 'utf8'));
    else {
      process.chdir('/');
      relaunch('${folder}');
    }`,
  );
  writeFileSync(join(folder, 'letter.age'), 'found');
  expect(execFileSync(process.execPath, [program, 'letter.age'], { cwd: folder, encoding: 'utf8' })).toBe('found\n');
});
