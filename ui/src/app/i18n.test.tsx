import i18next from 'i18next';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startLanguages } from './i18n.ts';

const page = document.documentElement;
const stored = () => localStorage.getItem('orvex.language');

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.restoreAllMocks();
  // Each test starts the languages again, which pages only do once.
  i18next.off('languageChanged');
});

test.each([
  [null, 'en', 'ltr'],
  ['ar', 'ar', 'rtl'],
  ['de', 'de', 'ltr'],
  ['AR', 'en', 'ltr'],
  ['de-AT', 'en', 'ltr'],
  ['xx', 'en', 'ltr'],
])('with %s stored, a page starts in %s and stores nothing', async (code, language, direction) => {
  if (code) localStorage.setItem('orvex.language', code);
  await startLanguages();
  expect([i18next.language, page.lang, page.dir, stored()]).toEqual([language, language, direction, code]);
});

test('changing the language sets the direction of the page and is stored', async () => {
  await startLanguages();
  await i18next.changeLanguage('ar');
  expect([page.lang, page.dir, stored()]).toEqual(['ar', 'rtl', 'ar']);
  await i18next.changeLanguage('en');
  expect([page.lang, page.dir, stored()]).toEqual(['en', 'ltr', 'en']);
});

test('the language can be changed without a working storage', async () => {
  vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
    throw new Error('denied');
  });
  await startLanguages();
  await i18next.changeLanguage('fr');
  expect(page.lang).toBe('fr');
});

test('missing texts of a language are shown in English', async () => {
  await startLanguages();
  await i18next.changeLanguage('de');
  i18next.addResource('en', 'translation', 'onlyInEnglish', 'Only here');
  expect(i18next.t('onlyInEnglish', { defaultValue: 'missing' })).toBe('Only here');
});

test('missing keys and keys of groups return the default text', async () => {
  await startLanguages();
  for (const key of ['security.result.nothing', 'security.result.items', 'security.result.items.a: b']) {
    expect(i18next.t(key, { defaultValue: '\0' })).toBe('\0');
  }
});

test('the count selects the plural form, also if the text contains it formatted', async () => {
  await startLanguages();
  const files = (count: number, shown: string) =>
    i18next.t('security.malware.files', { count, replace: { count: shown } });
  expect([files(1, '1'), files(1000, '1,000')]).toEqual(['1 file checked', '1,000 files checked']);
});

test('paths and names keep their position in Arabic texts', async () => {
  await startLanguages();
  await i18next.changeLanguage('ar');
  expect(i18next.t('widgets.content.pcScan.areaTempSub')).toMatch(/^\u200f\u2066\/tmp\u2069 و\u2066\/var\/tmp\u2069،/);
  expect(i18next.t('links.findings.modelScore.title', { percent: 95 })).toMatch(/: \u206695%\u2069$/);
  expect(i18next.t('tools.status.zivraUnanswered')).toMatch(/^\u200fCorvane /);
  for (const key of ['tools.names.zivra', 'settings.title'] as const) expect(i18next.t(key)).toMatch(/^\p{L}/u);
  const date = new Date(2026, 10, 15).toLocaleDateString('ar');
  expect(i18next.t('widgets.content.protectionRules.since', { date })).toBe(`منذ ${date}`);
  expect(i18next.t('settings.errors.invalidUrl')).toContain('(مثال: https://pxds.example.com)');
  expect(i18next.t('widgets.content.pcScan.areaTempSub', { lng: 'en' })).toMatch(/^\/tmp and/);
});

test('French lines do not break before punctuation marks', async () => {
  await startLanguages();
  await i18next.changeLanguage('fr');
  expect(i18next.t('settings.appInfo.speedValue', { speed: '1,50' })).toBe('Vitesse\u00a0: 1,50 Mo/s');
});
