import i18next from 'i18next';

const LONGEST_QUOTE = 200;

/** A piece of a link inside a sentence: kept short, and unable to turn the words around it another way. */
export function quoted(value: string | number): string | number {
  if (typeof value === 'number') return value;
  const text = value.length > LONGEST_QUOTE ? `${value.slice(0, LONGEST_QUOTE)}…` : value;
  const mayTurn = i18next.dir() === 'rtl' || /[^\0-\x7f]/.test(text);
  return mayTurn ? `\u2066${text}\u2069` : text;
}
