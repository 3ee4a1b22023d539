/** What others wrote into an entry may be anything. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
export const timeOf = (value: unknown): number => (typeof value === 'number' ? value : 0);

/** Never with half a character at its end: no storage takes that. */
export const cutText = (text: string, length: number): string => text.slice(0, length).replace(/[\ud800-\udbff]$/, '');

/**
 * What a field takes whose text nobody can get again: typing ends at the limit, and what was pasted stays whole, for
 * the user to shorten.
 */
export const typedText = (before: string, after: string, limit: number): string =>
  after.length > limit && after.length === before.length + 1 && before.length <= limit ? before : after;
