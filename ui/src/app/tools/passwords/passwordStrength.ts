import type { PasswordLists } from './passwordLists.ts';
import { charsetSize, findPasswordPatterns, leetVariants } from './passwordPatterns.ts';

/** The names of the scores from 0 to 4. */
export const STRENGTH_LEVELS = ['veryWeak', 'weak', 'fair', 'strong', 'veryStrong'] as const;
const SCORE_CUTS = [30, 45, 60, 75];

/** Patterns are only searched in the first characters, because the search would take too long in the whole password. */
const MATCHED_CODE_POINTS = 64;

export interface PasswordStrength {
  /** Each bit doubles the number of guesses. */
  bits: number;
  score: number;
}

/** Finds the patterns with which the password takes the fewest guesses. Null for an empty password. */
export function estimatePasswordStrength(text: string, lists: PasswordLists): PasswordStrength | null {
  if (!text) return null;
  const characters = [...text];
  const matched = characters.slice(0, MATCHED_CODE_POINTS);
  const characterCost = Math.log2(charsetSize(text));
  const patterns = findPasswordPatterns(matched, lists);

  const best = [0];
  const bestUpTo = (end: number) => best[end] ?? Number.POSITIVE_INFINITY;
  for (let end = 1; end <= matched.length; end++) {
    const ways = patterns.filter((pattern) => pattern.end === end).map(({ start, cost }) => bestUpTo(start) + cost);
    best.push(Math.min(bestUpTo(end - 1) + characterCost, ...ways));
  }

  const rank = commonPasswordRank(text, lists);
  const asCommon = rank === undefined ? Number.POSITIVE_INFINITY : Math.log2(rank + 1) + 4;
  const bits = Math.min(bestUpTo(matched.length) + (characters.length - matched.length) * characterCost, asCommon);
  return { bits, score: scoreForBits(bits) };
}

export const scoreForBits = (bits: number): number => SCORE_CUTS.filter((cut) => bits >= cut).length;

/** Also recognises common passwords with digits or symbols at the end. */
function commonPasswordRank(text: string, { ranks }: PasswordLists): number | undefined {
  const full = text.toLowerCase();
  const stem = full.replace(/(?<![0-9!?.@#$*_-])[0-9!?.@#$*_-]+$/, '');
  if ([...stem].length < 3) return ranks.get(full);
  const decoded = leetVariants(stem).flatMap((form) => ranks.get(form) ?? []);
  return ranks.get(full) ?? ranks.get(stem) ?? (decoded.length > 0 ? Math.min(...decoded) : undefined);
}
