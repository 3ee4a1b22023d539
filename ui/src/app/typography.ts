/** Rules of single languages for how texts are written on the screen. */
import i18next, { type PostProcessorModule } from 'i18next';
import { RTL_LANGUAGES } from './languages.ts';

/** Applied to every text of the catalogue. */
export const typography: PostProcessorModule = {
  type: 'postProcessor',
  name: 'typography',
  process(text, _key, { lng }) {
    const language = lng ?? i18next.language;
    if (language === 'fr') return text.replace(BLANK_OF_A_MARK, '\u00a0');
    return RTL_LANGUAGES.has(language) ? keepDirections(text) : text;
  },
};

/** French has blanks inside quotation marks and before some other marks. A line must not end there. */
const BLANK_OF_A_MARK = /(?<=«) | (?=[»:;!?])/g;

/**
 * In a text that runs from right to left, the slash at the start of a path would be displayed after it, and the percent
 * sign before its number. A sentence that begins with a Latin name would run from left to right.
 */
function keepDirections(text: string): string {
  const mark = LATIN_NAME_FIRST.test(text) ? '\u200f' : '';
  return mark + text.replace(PATH_OR_PERCENT, '\u2066$&\u2069');
}
const PATH_OR_PERCENT = /(?<![\w:/.~-])(?:\/[a-z][\w./-]*\b|\d[\d.,]*%)/g;
const LATIN_NAME_FIRST = /^\P{L}*\p{Script=Latin}.*\p{Script=Arabic}/u;

const COLONS: Readonly<Record<string, string>> = { fr: '\u00a0: ', zh: '：' };

/** Writes "label: value". */
export const labelled = (label: string, value: string): string => `${label}${COLONS[i18next.language] ?? ': '}${value}`;

const COMMAS: Readonly<Record<string, string>> = { ar: '، ', zh: '，' };

export const joinWithComma = (parts: readonly string[]): string => parts.join(COMMAS[i18next.language] ?? ', ');

/** Writes one sentence after the other. No blank stands behind a Chinese full stop. */
export const joinSentences = (...sentences: (string | false | null | undefined)[]): string =>
  sentences.filter(Boolean).join(' ').replaceAll('。 ', '。');
