/** Searches in lists. Letter case, accents and punctuation are ignored. */

export const foldText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .trim()
    .toLowerCase();

/** Whether the text contains all words of the query. */
export function matchesSearch(text: string, query: string): boolean {
  const folded = foldText(text);
  const joined = folded.replace(/[^a-z0-9]/g, '');
  const words = foldText(query)
    .split(/[^a-z0-9]+/)
    .filter(Boolean);
  return words.every((word) => folded.includes(word) || joined.includes(word));
}
