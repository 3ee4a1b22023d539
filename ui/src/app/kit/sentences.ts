/** One after the other. Behind a Chinese full stop stands no blank. */
export const joinSentences = (...sentences: (string | false | null | undefined)[]): string =>
  sentences.filter(Boolean).join(' ').replaceAll('。 ', '。');
