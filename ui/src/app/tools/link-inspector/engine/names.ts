/** What the name that somebody registered for a site says of them. */
import type { PublicSuffixList } from './publicSuffixList.ts';
import { LONG_SCAM_WORDS, SCAM_NAME_WORDS } from './scamWords.ts';
import { graphemes, hasFewerGraphemes } from './text.ts';

export const firstLabel = (owner: string): string => owner.split('.', 1)[0] ?? '';
const labelParts = (label: string): string[] => label.split('-').filter(Boolean);

/** The parts of a label, and the whole of it in one word. */
export const nameTokens = (label: string): string[] => [...new Set([...labelParts(label), label.replaceAll('-', '')])];

/** Five consonants or more, and no vowel between them. */
export function looksRandomName(label: string): boolean {
  const letters = graphemes(label.toLowerCase()).filter((character) => /^[a-z]$/.test(character));
  return letters.length >= 5 && !letters.some((letter) => 'aeiouy'.includes(letter));
}

const isScamWord = (part: string): boolean =>
  SCAM_NAME_WORDS.has(part) || (part.endsWith('s') && SCAM_NAME_WORDS.has(part.slice(0, -1)));

/** The word of the delivery, payment or sign-in trade that the name is built around. */
export function scamWordInName(owner: string, list: PublicSuffixList): string | null {
  const name = firstLabel(owner);
  const parts = labelParts(name);
  if (parts.length === 1) return LONG_SCAM_WORDS.find((word) => isWordWithMore(name, word)) ?? null;
  const word = parts.find(isScamWord);
  if (!word) return null;
  const rest = parts.filter((part) => !isScamWord(part)).join('');
  // Two letters are enough when they stand for a country.
  return rest === '' || !hasFewerGraphemes(rest, 3) || list.isTopLevelDomain(rest) ? word : null;
}

function isWordWithMore(name: string, word: string): boolean {
  if (!name.includes(word)) return false;
  const rest = name.replaceAll(word, '').replace(/^s+|s+$/g, '');
  return !hasFewerGraphemes(rest, 3);
}
