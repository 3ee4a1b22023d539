/** Reads the host of a link: the name that a browser would connect to, and its readable form. */
import { decodePunycodeLabel, encodePunycodeLabel } from './punycode.ts';
import { percentDecoded } from './text.ts';

export interface LinkHost {
  /** In Unicode. An IPv6 address keeps its brackets. */
  name: string;
  asciiName: string;
  /** As written and in Unicode. Both are empty for IPv6 addresses, and for names that are too long to exist. */
  rawLabels: readonly string[];
  labels: readonly string[];
  /** As written in the link, but in lower case and without escapes. */
  text: string;
  wasEncoded: boolean;
}

const LONGEST_NAME = 255;

export function readHost(written: string): LinkHost {
  const text = asBrowsersRead(percentDecoded(written).toLowerCase())
    .replace(/[\u3002\uff0e\uff61]/g, '.')
    .replace(/\.$/, '');
  const wasEncoded = written.includes('%');
  if (text.startsWith('[') || text.length > LONGEST_NAME) {
    return { name: text, asciiName: text, rawLabels: [], labels: [], text, wasEncoded };
  }
  const rawLabels = text.split('.');
  const labels = rawLabels.map(readLabel);
  const asciiName = labels.map(encodePunycodeLabel).join('.');
  return { name: labels.join('.'), asciiName, rawLabels, labels, text, wasEncoded };
}

/** Labels with characters that change the direction of text keep their "xn--" form. */
function readLabel(written: string): string {
  const label = decodePunycodeLabel(written) ?? written;
  return /\p{Bidi_Control}/u.test(label) ? encodePunycodeLabel(label) : label;
}

/** Soft hyphens, word joiners and similar characters. */
const INVISIBLE = /\u00ad|\u034f|[\u180b-\u180d]|\u200b|\u2060|\u2064|[\ufe00-\ufe0f]|\ufeff/g;

/** Browsers ignore invisible characters, and read circled, bold or wide letters as plain ones. */
function asBrowsersRead(host: string): string {
  const plain = host.replace(INVISIBLE, '').replace(/[^\0-\x7f]/gu, (character) => {
    const folded = character.normalize('NFKC').toLowerCase();
    return /^[a-z\d]+$/.test(folded) ? folded : character;
  });
  return plain.normalize('NFC');
}
