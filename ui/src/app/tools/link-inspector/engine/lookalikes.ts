/** Recognises letters that are easily mistaken for others. */
import type { LinkFinding } from '../../findings/findings.ts';
import { linkFinding } from './linkFinding.ts';
import { graphemes } from './text.ts';

/** The lower-case characters that look like each Latin letter. */
const LOOKALIKES: Record<string, string> = {
  o: '0\u043e\u03bf\u0585\u04e9',
  l: '1i|!\u04cf\u0456\u03b9\u0131\u01c0',
  e: '3\u0435\u0454',
  a: '4\u0430\u03b1\u0251@',
  s: '5\u0455$',
  t: '7',
  g: '9\u0261',
  p: '\u0440\u03c1',
  c: '\u0441\u03f2',
  y: '\u0443\u04af\u028f',
  x: '\u0445\u03c7',
  j: '\u0458',
  d: '\u0501',
  h: '\u04bb',
  q: '\u051b',
  w: '\u051d',
  v: '\u03bd\u0475',
  k: '\u043a\u03ba',
  n: '\u0578',
  u: '\u057d\u03c5',
};
const LOOKALIKE_MAP = new Map(
  Object.entries(LOOKALIKES).flatMap(([letter, like]) => Array.from(like, (c) => [c, letter])),
);

/** Names that look alike have the same skeleton. */
export function lookalikeSkeleton(text: string): string {
  const bare = text
    .normalize('NFD')
    .replace(/\p{Mn}/gu, '')
    .normalize('NFC')
    .toLowerCase();
  return graphemes(bare)
    .map((character) => LOOKALIKE_MAP.get(character) ?? character)
    .join('')
    .replaceAll('rn', 'm')
    .replaceAll('vv', 'w')
    .replaceAll('cl', 'd');
}

const ALPHABETS = {
  latin: /[a-z\u00c0-\u024f\u1e00-\u1eff]/i,
  greek: /[\u0370-\u03ff\u1f00-\u1fff]/,
  cyrillic: /[\u0400-\u052f]/,
  armenian: /[\u0530-\u058f]/,
};

/** Reports names with non-Latin letters, and warns if these imitate Latin ones. */
export function idnFinding(labels: readonly string[], host: string, asciiHost: string): LinkFinding | null {
  if (host === asciiHost) return null;
  // Below endings such as ".укр", all names have foreign letters, and none passes for a Latin one.
  const looksLatin = /^[\0-\x7f]*$/.test(labels.at(-1) ?? '');
  let isInternational = false;
  for (const label of labels.filter((text) => /[^\0-\x7f]/.test(text))) {
    const alphabets = Object.values(ALPHABETS).filter((letters) => letters.test(label));
    const args = { host, asciiHost };
    if (alphabets.length > 1) {
      return linkFinding('idn', 'danger', 'spell-check-2', { title: 'titleMixed', detail: 'detailMixed', args });
    }
    if (looksLatin && isForeignOnly(label) && /^[\0-\x7f]*$/.test(lookalikeSkeleton(label))) {
      return linkFinding('idn', 'danger', 'spell-check-2', {
        title: 'titleLookalike',
        detail: 'detailLookalike',
        args,
      });
    }
    isInternational = true;
  }
  return isInternational ? linkFinding('idn', 'info', 'globe', { args: { asciiHost } }) : null;
}

/** Whether all letters belong to alphabets that have lookalikes. Digits and hyphens are allowed. */
const isForeignOnly = (label: string): boolean => /^[\d\u0370-\u03ff\u1f00-\u1fff\u0400-\u058f-]+$/.test(label);
