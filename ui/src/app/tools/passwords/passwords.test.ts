import { expect, test, vi } from 'vitest';
import common from '../../../../assets/passwords/common_passwords.txt?raw';
import dicedWords from '../../../../assets/passwords/eff_large_wordlist.txt?raw';
import { estimateCrackTime } from './crackTime.ts';
import { readPasswordLists } from './passwordLists.ts';
import { looksLikeDate } from './passwordPatterns.ts';
import { estimatePasswordStrength, scoreForBits } from './passwordStrength.ts';
import { suggestPassphrase } from './suggestPassphrase.ts';

const lists = readPasswordLists(common, dicedWords);
const bitsOf = (text: string) => estimatePasswordStrength(text, lists)?.bits;

const WORD = Math.log2(7776);
const LETTER = Math.log2(26);

test('the lists are complete', () => {
  expect(lists.words).toHaveLength(7776);
  expect(lists.ranks.get('123456')).toBe(0);
  expect(lists.ranks.get('password')).toBe(1);
});

test.each([
  ['123456', 0],
  ['password', 1],
  // One bit for the capital letter, and one for the replaced letters.
  ['P@ssw0rd', 3],
  ['pAssword', 3],
  // A common password with digits and symbols at the end.
  ['password!!2024$$', 5],
  // Neither common nor a word.
  ['xqj', 3 * LETTER],
  ['1987', Math.log2(200)],
  ['31121987', Math.log2(36_500)],
  // Capital letters make no difference in repetitions, sequences and rows of keys.
  ['KKKKKKKKK', Math.log2(26) + Math.log2(9)],
  ['fghij', Math.log2(36) + Math.log2(5) + 1],
  ['ytrew', Math.log2(48) + Math.log2(5)],
  ['blanching-clothes-frightful-pancreas-snorkel', 5 * WORD + 4 * Math.log2(26 + 33)],
  // Only the first 64 characters are searched.
  ['é'.repeat(65), Math.log2(100) + Math.log2(64) + Math.log2(100)],
])('%s takes %f bits to guess', (text, bits) => {
  expect(bitsOf(text)).toBeCloseTo(bits, 10);
});

test('an empty password has no strength', () => {
  expect(estimatePasswordStrength('', lists)).toBeNull();
});

test.each([
  ['310112', true],
  ['013112', true],
  ['311312', false],
  ['19870431', true],
  ['19873104', false],
  ['04311899', false],
  ['2024', false],
])('%s is a date: %s', (digits, isDate) => {
  expect(looksLikeDate(digits)).toBe(isDate);
});

test.each([
  [29.99, 0, { kind: 'instant' }],
  [30, 1, { kind: 'instant' }],
  [45, 2, { kind: 'about', unit: 'minutes', count: 29 }],
  [60, 3, { kind: 'about', unit: 'years', count: 2 }],
  [75, 4, { kind: 'centuries' }],
])('%f bits score %i', (bits, score, time) => {
  expect(scoreForBits(bits)).toBe(score);
  expect(estimateCrackTime(bits)).toEqual(time);
});

test('all words are equally likely in a suggested passphrase', () => {
  const draws = [4_294_964_736, 7775, 0];
  const random = vi.spyOn(crypto, 'getRandomValues').mockImplementation((array) => {
    (array as Uint32Array)[0] = draws.shift() ?? 0;
    return array;
  });
  expect(suggestPassphrase(lists.words, 2)).toBe(`${lists.words[7775]}-${lists.words[0]}`);
  random.mockRestore();
  expect(suggestPassphrase(lists.words).split(/-(?=[a-z])/).length).toBeGreaterThanOrEqual(5);
  expect(suggestPassphrase([])).toBe('');
});
