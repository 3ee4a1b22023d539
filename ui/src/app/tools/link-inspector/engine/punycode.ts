/** Converts labels of international names between their readable form and the "xn--" form. */
// Without the slash, tests would get the module of Node.js instead, which is deprecated.
import { decode, encode } from 'punycode/';

const PREFIX = 'xn--';

/** The readable form of a label. Null for an invalid "xn--" label. */
export function decodePunycodeLabel(label: string): string | null {
  if (!label.toLowerCase().startsWith(PREFIX)) return label;
  try {
    const text = decode(label.slice(PREFIX.length).toLowerCase());
    // The package also accepts halves of characters.
    return text.isWellFormed() ? text : null;
  } catch {
    return null;
  }
}

/** The "xn--" form of a label. ASCII labels stay unchanged. */
export const encodePunycodeLabel = (label: string): string =>
  /^\p{ASCII}*$/u.test(label) ? label : PREFIX + encode(label);
