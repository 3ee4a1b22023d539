/** The boxes of a one-time code: each holds one digit or nothing. */
export const MFA_CODE_LENGTH = 6;

export const EMPTY_CODE: readonly string[] = Array(MFA_CODE_LENGTH).fill('');

const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** Of several characters in a box, the one typed last stays. */
export const typeDigit = (code: readonly string[], box: number, typed: string): readonly string[] =>
  code.with(box, digitsOf(typed).slice(-1));

/** Null when the text holds no digit. */
export function pasteCode(text: string): readonly string[] | null {
  const digits = digitsOf(text);
  return digits ? EMPTY_CODE.map((_, box) => digits[box] ?? '') : null;
}

export const isComplete = (code: readonly string[]): boolean => code.every((digit) => digit !== '');

/** Where the cursor stands once these digits are in. */
export const lastFilledBox = (code: readonly string[]): number =>
  Math.max(
    0,
    code.findLastIndex((digit) => digit !== ''),
  );
