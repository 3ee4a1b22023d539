/** Random words, all equally likely. Empty if there are no words to choose from. */
export function suggestPassphrase(words: readonly string[], count = 5): string {
  if (words.length === 0) return '';
  return Array.from({ length: count }, () => words[randomBelow(words.length)]).join('-');
}

function randomBelow(limit: number): number {
  // Random values above this would make the lowest numbers more likely.
  const fair = 2 ** 32 - (2 ** 32 % limit);
  for (;;) {
    const [value = 0] = crypto.getRandomValues(new Uint32Array(1));
    if (value < fair) return value % limit;
  }
}
