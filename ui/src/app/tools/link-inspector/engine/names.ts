/** Recognises suspicious names of sites. */
import type { PublicSuffixList } from './publicSuffixList.ts';
import { LONG_SCAM_WORDS, SCAM_NAME_WORDS } from './scamWords.ts';
import { hasFewerGraphemes } from './text.ts';

export const firstLabel = (owner: string): string => owner.split('.', 1)[0] ?? '';
const labelParts = (label: string): string[] => label.split('-').filter(Boolean);

/** The parts of a label, and the whole label without its hyphens. */
export const nameTokens = (label: string): string[] => [...new Set([...labelParts(label), label.replaceAll('-', '')])];

/** The initials of companies, clubs and schools, such as "lshtm". They seldom contain the letters missing here. */
const INITIALS = /^[a-ik-pr-wy]{5,7}$/;
const ABBREVIATIONS = /gmbh|llc|llp|ltd|npmjs/g;

/** Whether a name has no vowel, and a part with five or more letters that aren't initials. */
export const looksRandomName = (label: string): boolean =>
  !/[aeiouy]/i.test(label) &&
  labelParts(label.toLowerCase().replace(ABBREVIATIONS, '')).some(
    (part) => part.replace(/[^a-z]/g, '').length >= 5 && !INITIALS.test(part),
  );

const isScamWord = (part: string): boolean =>
  SCAM_NAME_WORDS.has(part) || (part.endsWith('s') && SCAM_NAME_WORDS.has(part.slice(0, -1)));

/** Finds the word about deliveries, payments or signing in that a name is built around. */
export function scamWordInName(owner: string, list: PublicSuffixList): string | null {
  const name = firstLabel(owner);
  const parts = labelParts(name);
  if (parts.length === 1) return LONG_SCAM_WORDS.find((word) => isWordWithMore(name, word)) ?? null;
  const word = parts.find(isScamWord);
  if (!word) return null;
  const rest = parts.filter((part) => !isScamWord(part)).join('');
  // The rest of the name needs three letters, or has to be a domain ending such as "pt".
  return rest === '' || !hasFewerGraphemes(rest, 3) || list.isTopLevelDomain(rest) ? word : null;
}

function isWordWithMore(name: string, word: string): boolean {
  if (!name.includes(word)) return false;
  const rest = name.replaceAll(word, '').replace(/^s+|s+$/g, '');
  return !hasFewerGraphemes(rest, 3);
}
