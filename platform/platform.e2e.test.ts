import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPlatform } from './platform.ts';
import { PlatformError } from './platformError.ts';
import { eventually } from './testing/eventually.ts';
import { type RealPlatform, startRealPlatform } from './testing/realPlatform.ts';

let real: RealPlatform;
beforeEach(async () => {
  real = await startRealPlatform();
});
afterEach(() => real.close());

const browserProcesses = () => {
  const running = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
  return running.filter((line) => line.includes(real.folder)).map((line) => Number.parseInt(line, 10));
};

test('a browser that dies takes its windows with it, and is reported once', async () => {
  const lost = vi.fn();
  void real.platform.lost.then(lost);
  const windows = [await real.open(''), await real.open('')];
  process.kill(Math.min(...browserProcesses()), 'SIGKILL');
  await eventually(() => expect(lost.mock.calls).toEqual([['SIGKILL']]));
  expect(windows.map((window) => window.destroyed)).toEqual([true, true]);
});

test('closing ends the browser without calling that a loss', async () => {
  const lost = vi.fn();
  void real.platform.lost.then(lost);
  await real.open('', { allowClose: () => false });
  await real.platform.close();
  await eventually(() => expect(browserProcesses()).toEqual([]));
  expect(lost).not.toHaveBeenCalled();
});

test('a browser that cannot start is a loss too', async () => {
  const options = { name: 'Test Client', icon: '', profileDir: join(real.folder, 'other'), bridge: real.host };
  const platform = await openPlatform({ ...options, browser: '/bin/false' });
  platform.createWindow({ url: real.page(''), bounds: { width: 300, height: 300 } });
  expect(await platform.lost).toBe('The browser did not start: exit code 1.');
  await platform.close();
});

test('without a display or a browser it says what is missing', async () => {
  const options = { name: 'Test Client', icon: '', profileDir: join(real.folder, 'unused'), bridge: real.host };
  vi.stubEnv('PATH', '/nowhere');
  await expect(openPlatform(options)).rejects.toThrow(/^No browser found\. Install Chromium/);
  for (const display of ['', ':987']) {
    vi.stubEnv('DISPLAY', display);
    await expect(openPlatform({ ...options, browser: '/bin/true' })).rejects.toThrow(PlatformError);
  }
  vi.unstubAllEnvs();
  expect(existsSync(options.profileDir)).toBe(false);
});
