import { expect, test } from 'vitest';
import { SUPPORTED_LANGUAGES } from '../src/app/languages.ts';

type Catalogue = { [name: string]: string | Catalogue };

const catalogues = import.meta.glob<Catalogue>('./*.json', { eager: true, import: 'default' });
const PLURAL = /_(zero|one|two|few|many|other)$/;

function textsOf(code: string): Map<string, string> {
  const flatten = (branch: Catalogue, path: string): [string, string][] =>
    Object.entries(branch).flatMap(([name, value]) =>
      typeof value === 'string' ? [[path + name, value]] : flatten(value, `${path}${name}.`),
    );
  return new Map(flatten(catalogues[`./${code}.json`] ?? {}, ''));
}

const english = textsOf('en');

/** What a language must hold: each key with its English text, a plural key once for each of its categories. */
function expectedTexts(code: string): Map<string, string> {
  const { pluralCategories } = new Intl.PluralRules(code).resolvedOptions();
  return new Map(
    [...english].flatMap(([key, text]): [string, string][] => {
      if (!PLURAL.test(key)) return [[key, text]];
      const base = key.replace(PLURAL, '');
      return pluralCategories.map((category) => [
        `${base}_${category}`,
        english.get(`${base}_${category}`) ?? english.get(`${base}_other`) ?? '',
      ]);
    }),
  );
}

const placeholders = (text: string) => (text.match(/\{\{.*?\}\}/g) ?? []).sort();

/** Arabic may say none, one and two in words. */
function saysCountInWords(code: string, key: string): boolean {
  return code === 'ar' && /_(zero|one|two)$/.test(key);
}

for (const { code, englishName } of SUPPORTED_LANGUAGES) {
  const texts = textsOf(code);
  test(`${englishName} has every text, with the placeholders of the English one`, () => {
    const expected = expectedTexts(code);
    expect([...texts.keys()].sort()).toEqual([...expected.keys()].sort());

    const wrong = [...texts].filter(([key, text]) => {
      const wanted = placeholders(expected.get(key) ?? '');
      const found = placeholders(text);
      const wordy = wanted.filter((name) => !/^{{(count|formatted)}}$/.test(name));
      const complete = found.join() === wanted.join() || (saysCountInWords(code, key) && found.join() === wordy.join());
      return !complete || !/^\S(.*\S)?$/.test(text);
    });
    expect(wrong).toEqual([]);
  });
}
