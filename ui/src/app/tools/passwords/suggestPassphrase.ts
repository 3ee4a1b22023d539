/** Random words, each as likely as any other; the empty text while there are none to choose from. */
export function suggestPassphrase(words: readonly string[], count = 5): string {
  if (words.length === 0) return '';
  return Array.from({ length: count }, () => words[randomBelow(words.length)]).join('-');
}

function randomBelow(limit: number): number {
  // The last stretch of the range would favour the first numbers.
  const fair = 2 ** 32 - (2 ** 32 % limit);
  for (;;) {
    const [value = 0] = crypto.getRandomValues(new Uint32Array(1));
    if (value < fair) return value % limit;
  }
}
