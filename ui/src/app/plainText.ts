/** A value of an answer as text: without carriage returns and outer blanks; a missing one reads as empty. */
export const plainText = (value: unknown): string =>
  String(value ?? '')
    .replaceAll('\r', '')
    .trim();

/** The backend writes JSON's true as well as Python's "True". */
export const isTrue = (value: unknown): boolean => plainText(value).toLowerCase() === 'true';
