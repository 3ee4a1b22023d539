import type { PasswordLists } from './passwordLists.ts';

/** A part of a password that is easier to guess than its single characters. */
interface PasswordPattern {
  start: number;
  end: number;
  /** In bits. */
  cost: number;
}

/** Characters, and the letters that they look like. */
const LEET_MAP = new Map(
  ['0o', '3e', '4a', '@a', '5s', '$s', '7t', '8b', '9g', '!i', '|l', '+t'].map(([look = '', letter = '']) => [
    look,
    letter,
  ]),
);

const KEYBOARD_ROWS = [
  '`1234567890-=',
  'qwertyuiop[]',
  "asdfghjkl;'",
  'zxcvbnm,./',
  'qazwsxedcrfvtgbyhnujmikolp',
  'azertyuiop',
  'qwertzuiop',
].flatMap((row) => [row, [...row].reverse().join('')]);

const SHORTEST = 3;
const SHORTEST_WORD = 4;
const YEARS = 200;
const DAYS_OF_A_CENTURY = 365 * 100;
const KEYS = 48;

/** Finds all parts that are a common password, a word, a date, a repetition, a sequence or a row of keys. */
export function findPasswordPatterns(typed: string[], lists: PasswordLists): PasswordPattern[] {
  const lower = typed.map((character) => character.toLowerCase());
  const patterns: PasswordPattern[] = [];
  for (let start = 0; start + SHORTEST <= typed.length; start++) {
    for (let end = start + SHORTEST; end <= typed.length; end++) {
      const costs = [
        ...wordCosts(typed.slice(start, end), lower.slice(start, end).join(''), lists),
        ...orderCosts(lower.slice(start, end)),
      ];
      patterns.push(...costs.map((cost) => ({ start, end, cost })));
    }
  }
  return patterns;
}

function wordCosts(typed: string[], lower: string, { ranks, wordSet }: PasswordLists): number[] {
  if (typed.length < SHORTEST_WORD) return [];
  return leetVariants(lower).flatMap((form) => {
    const rank = ranks.get(form);
    if (rank === undefined && !wordSet.has(form)) return [];
    const guesses = rank === undefined ? wordSet.size : rank + 1;
    return [Math.log2(guesses) + capitalsCost(typed) + (form === lower ? 0 : 1)];
  });
}

function orderCosts(characters: string[]): number[] {
  const text = characters.join('');
  const { length } = characters;
  const costs: number[] = [];
  if (length === 4 && isYear(text)) costs.push(Math.log2(YEARS));
  if (looksLikeDate(text)) costs.push(Math.log2(DAYS_OF_A_CENTURY));
  if (characters.every((character) => character === characters[0])) {
    costs.push(Math.log2(charsetSize(text)) + Math.log2(length));
  }
  if (isStraightSequence(text)) costs.push(Math.log2(36) + Math.log2(length) + 1);
  if (length >= SHORTEST_WORD && KEYBOARD_ROWS.some((row) => row.includes(text))) {
    costs.push(Math.log2(KEYS) + Math.log2(length));
  }
  return costs;
}

/** The number of possible characters if an attacker knows which kinds of characters the text contains. */
export function charsetSize(text: string): number {
  const kinds = [
    [/[a-z]/, 26],
    [/[A-Z]/, 26],
    [/[0-9]/, 10],
    [/[\0-/:-@[-`{-\x7f]/, 33],
    [/[^\0-\x7f]/, 100],
  ] as const;
  const size = kinds.reduce((sum, [kind, count]) => sum + (kind.test(text) ? count : 0), 0);
  return Math.max(10, size);
}

/** The text, and its variants with letters instead of the digits and symbols that look like them. */
export function leetVariants(text: string): string[] {
  const characters = [...text];
  if (!characters.some((character) => LEET_MAP.has(character))) return [text];
  const readOneAs = (letter: string) =>
    characters.map((character) => (character === '1' ? letter : (LEET_MAP.get(character) ?? character))).join('');
  return [...new Set([text, readOneAs('i'), readOneAs('l')])];
}

function capitalsCost([first = '', ...rest]: string[]): number {
  const isCapital = (character: string) => /^\p{Lu}$/u.test(character);
  if (rest.some(isCapital)) return 2;
  return isCapital(first) ? 1 : 0;
}

const isYear = (digits: string): boolean => /^(19|20)\d\d$/.test(digits);
const isMonth = (digits: string): boolean => Number(digits) >= 1 && Number(digits) <= 12;
const isDay = (digits: string): boolean => Number(digits) >= 1 && Number(digits) <= 31;

/** Day, month and year in any usual order, such as 240768 or 19680724. */
export function looksLikeDate(text: string): boolean {
  if (!/^(\d{6}|\d{8})$/.test(text)) return false;
  const [a, b, rest] = [text.slice(0, 2), text.slice(2, 4), text.slice(4)];
  const beginsWithDay = (isDay(a) && isMonth(b)) || (isMonth(a) && isDay(b));
  if (rest.length === 2) return beginsWithDay;
  return (beginsWithDay && isYear(rest)) || (isYear(a + b) && isMonth(rest.slice(0, 2)) && isDay(rest.slice(2)));
}

/** For example "abc" or "987". */
function isStraightSequence(text: string): boolean {
  if (!/^[a-zA-Z0-9]{3,}$/.test(text)) return false;
  const steps = [...text].slice(1).map((character, at) => character.charCodeAt(0) - text.charCodeAt(at));
  return Math.abs(steps[0] ?? 0) === 1 && steps.every((step) => step === steps[0]);
}
