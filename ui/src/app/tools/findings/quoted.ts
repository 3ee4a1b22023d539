import i18next from 'i18next';
import { shownName } from '../../../../../contract/index.ts';

export const shortened = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length)}…` : text;

/**
 * Prepares a part of a link for a sentence: it is shortened, and cannot change the direction of the words around it.
 */
export function quoted(value: string | number): string | number {
  if (typeof value === 'number') return value;
  const text = shortened(shownName(value), 200);
  const mayTurn = i18next.dir() === 'rtl' || /[^\0-\x7f]/.test(text);
  return mayTurn ? `\u2066${text}\u2069` : text;
}

/** For the texts of a finding. */
export const quotedArgs = (args: Record<string, string | number>): Record<string, string | number> =>
  Object.fromEntries(Object.entries(args).map(([name, value]) => [name, quoted(value)]));
