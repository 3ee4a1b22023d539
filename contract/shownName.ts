/**
 * Prepares a name, path or address from outside for the user's eyes. Some characters turn the text around them, which
 * could make a program look like a picture. Many blanks could push the end of a name out of sight.
 */
export const shownName = (name: string): string => name.replace(/\p{Bidi_Control}/gu, '').replace(/[\s\p{Cc}]+/gu, ' ');
