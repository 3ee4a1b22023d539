import i18next from 'i18next';
import { afterEach, expect, test, vi } from 'vitest';
import { speakEnglish } from '../../testing/english.ts';
import { formatBytes } from './bytes.ts';
import { formatClockDuration, formatShortDate, toDate } from './dates.ts';

afterEach(() => vi.unstubAllEnvs());

test.each([
  [0, '0 B'],
  [12.5, '13 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1536, '1.5 KB'],
  [100 * 1024, '100 KB'],
  ['1,048,576', '1.0 MB'],
  [1024 ** 5, '1024 TB'],
  ['  ', ''],
  [null, ''],
  ['12 MB', '12 MB'],
  [-5, '-5'],
  [1e21, '1e+21'],
])('formatBytes(%j) is %j', (value, text) => {
  expect(formatBytes(value)).toBe(text);
});

test('sizes have the decimal separator and the units of the language', async () => {
  speakEnglish();
  await i18next.changeLanguage('de');
  expect([1536, 250 * 1024 ** 2].map(formatBytes)).toEqual(['1,5 KB', '250 MB']);
  await i18next.changeLanguage('fr');
  expect([12, 1536, 250 * 1024 ** 2].map(formatBytes)).toEqual(['12 o', '1,5 Ko', '250 Mo']);
  await i18next.changeLanguage('en');
});

test('a date without a time stays on the same day in every time zone', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles');
  expect(new Date('2026-03-01').getDate()).toBe(28);
  expect(toDate('2026-03-01')).toEqual(new Date(2026, 2, 1));
  expect(toDate(' 2026-03-01T02:00:00Z\n')).toEqual(new Date(Date.UTC(2026, 2, 1, 2)));
  expect(formatShortDate('2026-03-01')).toBe(formatShortDate(new Date(2026, 2, 1, 12)));
  expect(formatShortDate('2026-03-01T02:00:00Z')).toBe(formatShortDate(new Date(2026, 1, 28, 12)));
});

test.each([0, '', null, undefined, 'soon', Number.NaN])('%j is not a date', (value) => {
  expect(formatShortDate(value)).toBe('');
});

test.each([
  [-5, '0:00'],
  [59.9, '0:59'],
  [3600, '1:00:00'],
  [3725, '1:02:05'],
])('%d seconds are shown as %s', (seconds, text) => {
  expect(formatClockDuration(seconds)).toBe(text);
});
