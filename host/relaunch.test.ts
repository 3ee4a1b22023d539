import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test('the client starts again with the same arguments', () => {
  const folder = mkdtempSync(join(tmpdir(), 'relaunch-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, 'program.mjs');
  writeFileSync(
    program,
    `import { relaunch } from '${join(import.meta.dirname, 'relaunch.ts')}';
    if (process.env.ORVEX_SECOND_TRY) console.log(process.argv.slice(2));
    else relaunch();`,
  );
  const output = execFileSync(process.execPath, [program, '/home/ana/my letter.age', '$0'], { encoding: 'utf8' });
  expect(output).toBe("[ '/home/ana/my letter.age', '$0' ]\n");
});
