/** Functions with which the rules read texts. */

/** The items of a table that is written as one text. */
export const words = (text: string): string[] => text.split(/\s+/).filter(Boolean);

const segmenter = new Intl.Segmenter('en', { granularity: 'grapheme' });
const isAscii = (text: string): boolean => /^[\0-\x7f]*$/.test(text);

/** The characters as people count them. Nearly all links are ASCII, which needs no segmentation. */
export const graphemes = (text: string): string[] =>
  isAscii(text) ? text.split('') : Array.from(segmenter.segment(text), ({ segment }) => segment);

/** Stops counting at `limit`. */
export function hasFewerGraphemes(text: string, limit: number): boolean {
  if (isAscii(text)) return text.length < limit;
  let count = 0;
  for (const _ of segmenter.segment(text)) if (++count >= limit) return false;
  return true;
}

/** Whether all characters match. Combining marks are ignored: only the first code point of each grapheme is tested. */
export const isAll = (characters: RegExp, text: string): boolean =>
  characters.test(text) || (!isAscii(text) && characters.test(graphemes(text).map(firstCharacter).join('')));

const firstCharacter = (grapheme: string): string => String.fromCodePoint(grapheme.codePointAt(0) ?? 0);

export const isAlphabetic = (text: string): boolean => isAll(/^\p{Alphabetic}*$/u, text);

export const isMixedCase = (text: string): boolean => text !== text.toLowerCase() && text !== text.toUpperCase();

/** Null if the escapes are invalid. */
export function percentDecodeStrict(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
/** Next to invalid escapes, at least those of ASCII characters are decoded, because web sites do that too. */
export const percentDecoded = (text: string): string =>
  percentDecodeStrict(text) ?? text.replace(/%[0-7][\da-f]/gi, decodeURIComponent);

const WORD = String.raw`[\p{L}\p{M}\p{N}]+`;
/**
 * The title of an article, such as "/how-to-reset-your-password" or "/blog/account-thefts-rise". Its words do not mean
 * that the page asks for a password.
 */
const TITLE = new RegExp(`/(?:(?:blog|news)/${WORD}(?:-${WORD}){2,}|${WORD}(?:[-_]${WORD}){4,})(?=$|[/.?#])`, 'gu');

/** The words in the path and query of an address, in lower case and without titles of articles. */
export const pathWords = (pathPart: string): string[] =>
  percentDecoded(pathPart)
    .replace(TITLE, '/')
    .toLowerCase()
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter(Boolean);
