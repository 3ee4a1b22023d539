import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPlatform } from './platform.ts';
import { PlatformError } from './platformError.ts';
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
  real.platform.onLost(lost);
  const windows = [await real.open(''), await real.open('')];
  process.kill(Math.min(...browserProcesses()), 'SIGKILL');
  await vi.waitFor(() => expect(lost.mock.calls).toEqual([['SIGKILL']]));
  expect(windows.map((window) => window.destroyed)).toEqual([true, true]);
});

test('closing ends the browser without calling that a loss', async () => {
  const lost = vi.fn();
  real.platform.onLost(lost);
  await real.open('', { allowClose: () => false });
  await real.platform.close();
  await vi.waitFor(() => expect(browserProcesses()).toEqual([]));
  expect(lost).not.toHaveBeenCalled();
});

test('without a display or a browser it says what is missing', async () => {
  const options = { name: 'Test Client', icon: '', profileDir: join(real.folder, 'unused'), bridge: real.host };
  vi.stubEnv('PATH', '/nowhere');
  await expect(openPlatform(options)).rejects.toThrow(/^No browser found\. Install Chromium/);
  vi.stubEnv('DISPLAY', ':987');
  await expect(openPlatform({ ...options, browser: '/bin/true' })).rejects.toThrow(PlatformError);
  vi.unstubAllEnvs();
  expect(existsSync(options.profileDir)).toBe(false);
});
