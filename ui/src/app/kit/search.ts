/** How lists are filtered: letter case, accents and punctuation do not count. */

export const foldText = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .trim()
    .toLowerCase();

/** True when every word of the query stands somewhere in the text. */
export function matchesSearch(text: string, query: string): boolean {
  const folded = foldText(text);
  const joined = folded.replace(/[^a-z0-9]/g, '');
  const words = foldText(query)
    .split(/[^a-z0-9]+/)
    .filter(Boolean);
  return words.every((word) => folded.includes(word) || joined.includes(word));
}
