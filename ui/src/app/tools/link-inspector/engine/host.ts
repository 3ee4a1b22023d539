/** Reads the host of a link: the name that a browser would connect to, and its readable form. */
import { parseIpv4Forms } from './ipv4.ts';
import { decodePunycodeLabel, encodePunycodeLabel } from './punycode.ts';
import { percentDecoded } from './text.ts';

export interface LinkHost {
  /** In Unicode. An IPv6 address keeps its brackets. */
  name: string;
  asciiName: string;
  /** Before and after the conversion to Unicode. Both are empty for IPv6 addresses, and for names that are too long. */
  rawLabels: readonly string[];
  labels: readonly string[];
  /** As written in the link, but in lower case and without escapes. */
  text: string;
  wasEncoded: boolean;
}

const LONGEST_NAME = 255;

export function readHost(written: string): LinkHost {
  const text = percentDecoded(written).toLowerCase();
  const wasEncoded = written.includes('%');
  const found = asBrowsersRead(written, text)
    .replace(/[\u3002\uff0e\uff61]/g, '.')
    .replace(/\.$/, '');
  if (found.startsWith('[') || found.length > LONGEST_NAME) {
    return { name: found, asciiName: found, rawLabels: [], labels: [], text, wasEncoded };
  }
  const rawLabels = found.split('.');
  const labels = rawLabels.map(readLabel);
  const asciiName = labels.map(encodePunycodeLabel).join('.');
  return { name: labels.join('.'), asciiName, rawLabels, labels, text, wasEncoded };
}

/**
 * Labels with characters that change the direction of text keep their "xn--" form. So do those that no international
 * name has, such as "xn--paypal-", which would read like another site's name.
 */
function readLabel(written: string): string {
  const asciiLabel = encodePunycodeLabel(written);
  const label = decodePunycodeLabel(asciiLabel) ?? written;
  const isReadable = !/\p{Bidi_Control}/u.test(label) && encodePunycodeLabel(label) === asciiLabel;
  return isReadable ? label : asciiLabel;
}

/**
 * Browsers ignore invisible characters, and read circled, bold or wide letters as plain ones. So the name that they
 * would connect to is asked from their own parser. Without a valid name, the text is all there is.
 */
function asBrowsersRead(written: string, text: string): string {
  const address = `https://${written}`;
  if (!URL.canParse(address)) return text.normalize('NFC');
  const { hostname } = new URL(address);
  // An IP address stays as it is written, since unusual forms are reported.
  const plain = text.normalize('NFKC');
  return hostname !== plain && parseIpv4Forms(plain.split('.')) ? plain : hostname;
}
