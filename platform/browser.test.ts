import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startBrowser } from './browser.ts';

/** Starts a shell script instead of the browser. It finds the profile's folder in `$profile`. */
function start(script: string) {
  const profileDir = mkdtempSync(join(tmpdir(), 'browser-'));
  onTestFinished(() => rmSync(profileDir, { recursive: true, force: true }));
  const program = join(profileDir, 'program');
  writeFileSync(program, `#!/bin/sh\nprofile=${profileDir}\n${script}`, { mode: 0o755 });
  mkdirSync(join(profileDir, 'Default/Sessions'), { recursive: true });
  writeFileSync(join(profileDir, 'Default/Sessions/Apps_1'), 'typed');
  return { profileDir, browser: startBrowser({ program, profileDir }).at(1) };
}
const ANSWER = `printf '{"id":1,"result":{}}\\0' >&4; grep -azq Browser.close <&3`;

test.each([0, 21])(
  'while an earlier browser still has the profile (exit code %i), the start is repeated',
  async (code) => {
    const { profileDir, browser } = start(`[ -e $profile/free ] || { touch $profile/free; exit ${code}; }\n${ANSWER}`);
    await (await browser).close();
    expect(existsSync(join(profileDir, 'free'))).toBe(true);
    // What was typed into closed windows is forgotten.
    expect(existsSync(join(profileDir, 'Default/Sessions'))).toBe(false);
  },
);

test('a policy against remote debugging is named', async () => {
  const { browser } = start('echo "DevTools remote debugging is disallowed by the system admin." >&2\nexec sleep 60');
  await expect(browser).rejects.toThrow('RemoteDebuggingAllowed');
});
