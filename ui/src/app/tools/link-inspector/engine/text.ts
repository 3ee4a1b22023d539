/** How the rules read text. */

const segmenter = new Intl.Segmenter('en', { granularity: 'grapheme' });
const isAscii = (text: string): boolean => /^[\0-\x7f]*$/.test(text);

/** The characters as a reader counts them. Links are nearly always ASCII, where no segmentation is needed. */
export const graphemes = (text: string): string[] =>
  isAscii(text) ? text.split('') : Array.from(segmenter.segment(text), ({ segment }) => segment);

/** Counts no further than `limit`. */
export function hasFewerGraphemes(text: string, limit: number): boolean {
  if (isAscii(text)) return text.length < limit;
  let count = 0;
  for (const _ of segmenter.segment(text)) if (++count >= limit) return false;
  return true;
}

/** Tests the text by the first code point of each grapheme: the marks after it belong to it. */
export const isAll = (characters: RegExp, text: string): boolean =>
  characters.test(text) || (!isAscii(text) && characters.test(graphemes(text).map(firstCharacter).join('')));

const firstCharacter = (grapheme: string): string => String.fromCodePoint(grapheme.codePointAt(0) ?? 0);

export const isAlphabetic = (text: string): boolean => isAll(/^\p{Alphabetic}*$/u, text);

export const isMixedCase = (text: string): boolean => text !== text.toLowerCase() && text !== text.toUpperCase();

/** The text behind %-escapes; null when they make no proper text. */
export function percentDecodeStrict(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
export const percentDecoded = (text: string): string => percentDecodeStrict(text) ?? text;

/** Such as "/how-to-reset-your-password": what an article is about says nothing of what its page asks for. */
const TITLE = /\/[\p{L}\p{M}\p{N}]+(?:[-_][\p{L}\p{M}\p{N}]+){4,}(?=$|[/.?#])/gu;

/** The words of an address' path and query, in lower case; but for titles. */
export const pathWords = (pathPart: string): string[] =>
  percentDecoded(pathPart)
    .replace(TITLE, '/')
    .toLowerCase()
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter(Boolean);
