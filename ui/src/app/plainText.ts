/** Turns any value into a text without carriage returns and outer blanks. Missing values become empty. */
export const plainText = (value: unknown): string =>
  String(value ?? '')
    .replaceAll('\r', '')
    .trim();

/** The backend sends `true`, but also Python's "True". */
export const isTrue = (value: unknown): boolean => plainText(value).toLowerCase() === 'true';
