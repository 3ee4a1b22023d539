import { expect, test, vi } from 'vitest';
import { type ScanText, scanEtaText, scanRunWhenText, scheduleNote } from './scanTexts.ts';

/** Returns the key and the values of the text. */
const t = ((key: string, values = {}) => [key, ...Object.values(values)].join(' ')) as unknown as ScanText;

test.each([
  [0, ''],
  [59, 'etaLessThanMinute'],
  [89, 'etaMinutes 1'],
  [90, 'etaMinutes 2'],
  [59.5 * 60, 'etaHours 1'],
  [150 * 60, 'etaHours 3'],
])('%d s are left: %s', (seconds, text) => {
  expect(scanEtaText(seconds, t)).toBe(text);
});

test('yesterday is recognised even if the clocks were changed that night', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const now = new Date(2026, 2, 30, 8);
  expect(scanRunWhenText(new Date(2026, 2, 30, 0, 1).toISOString(), t, now)).toMatch(/^todayAt .*01/);
  expect(scanRunWhenText(new Date(2026, 2, 29, 0, 1).toISOString(), t, now)).toMatch(/^yesterdayAt .*01/);
  expect(scanRunWhenText(new Date(2026, 2, 28, 23, 59).toISOString(), t, now)).toMatch(/28.*59/);
  expect(scanRunWhenText('soon', t, now)).toBe('');
  vi.unstubAllEnvs();
});

test.each([
  [48, 'everyDay'],
  [200, 'everyWeek'],
  [720, 'everyMonth'],
])('a check every %d hours runs %s', (intervalHours, interval) => {
  const note = scheduleNote({ enabled: true, intervalHours, mode: 'full' }, t);
  expect(note).toBe(`automaticOnNote fullCheckTitle ${interval}`);
});
