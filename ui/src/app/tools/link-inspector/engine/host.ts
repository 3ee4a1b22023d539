/** How the host of a link is read: as a browser would reach it, and as a person would say it. */
import { decodePunycodeLabel, encodePunycodeLabel } from './punycode.ts';
import { percentDecoded } from './text.ts';

export interface LinkHost {
  /** In Unicode. An IPv6 address keeps its brackets. */
  name: string;
  asciiName: string;
  /** As they were written, and in Unicode; none for an IPv6 address, nor for a name longer than any site's. */
  rawLabels: readonly string[];
  labels: readonly string[];
  /** As it stands in the link, but for its case and its escapes. */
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

/** One that would turn the letters around it another way stays in its "xn--" form. */
function readLabel(written: string): string {
  const label = decodePunycodeLabel(written) ?? written;
  return /\p{Bidi_Control}/u.test(label) ? encodePunycodeLabel(label) : label;
}

/** Soft hyphens, joiners of words and the like. */
const INVISIBLE = /\u00ad|\u034f|[\u180b-\u180d]|\u200b|\u2060|\u2064|[\ufe00-\ufe0f]|\ufeff/g;

/** Browsers skip what cannot be seen, and take circled, bold or wide letters for the plain ones. */
function asBrowsersRead(host: string): string {
  const plain = host.replace(INVISIBLE, '').replace(/[^\0-\x7f]/gu, (character) => {
    const folded = character.normalize('NFKC').toLowerCase();
    return /^[a-z\d]+$/.test(folded) ? folded : character;
  });
  return plain.normalize('NFC');
}
