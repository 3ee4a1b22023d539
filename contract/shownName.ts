/**
 * Prepares a name, path or address from outside for the user's eyes. Some characters turn the text around them, which
 * could make a program look like a picture. Many blanks could push the end of a name out of sight, even those that
 * count as letters of Korean or Braille.
 */
export const shownName = (name: string): string =>
  name.replace(/\p{Bidi_Control}/gu, '').replace(/[\s\p{Cc}\u115f\u1160\u2800\u3164\uffa0]+/gu, ' ');
