import type { HashFileReply } from '../../../../../contract/index.ts';

export type Fingerprint = Extract<HashFileReply, { ok: true }>['fingerprints'][number];

/** By the number of hexadecimal digits. */
const FINGERPRINT_LENGTHS = new Map([
  [32, 'MD5'],
  [40, 'SHA-1'],
  [64, 'SHA-256'],
  [128, 'SHA-512'],
]);
const FINGERPRINT_WORD = /^(sha-?256|sha-?512|sha-?1|md5)/;

export const isHexFingerprint = (text: string): boolean =>
  FINGERPRINT_LENGTHS.has(text.length) && /^[0-9a-f]+$/.test(text);

/**
 * Finds the fingerprint in a text from a web site. It can be written in groups, or next to the algorithm and the file's
 * name.
 */
export function parseFingerprint(text: string): string {
  const lower = text.trim().toLowerCase();
  const bare = FINGERPRINT_WORD.test(lower)
    ? lower.replace(FINGERPRINT_WORD, '').replace(/^[ :=\t]+|[ :=\t]+$/g, '')
    : lower;
  const joined = bare.replace(/[\s:]/g, '');
  if (isHexFingerprint(joined)) return joined;
  return bare.split(/\s+/).find(isHexFingerprint) ?? joined;
}

export interface Verdict {
  kind: 'unknown' | 'match' | 'matchWeak' | 'mismatch';
  /** Empty if the published text is not a known kind of fingerprint. */
  algorithm: string;
}

/** Compares the published fingerprint with the file's fingerprint of the same algorithm. Null if either is missing. */
export function compareFingerprints(published: string, fingerprints: readonly Fingerprint[]): Verdict | null {
  if (!published.trim() || fingerprints.length === 0) return null;
  const wanted = parseFingerprint(published);
  const algorithm = isHexFingerprint(wanted) ? FINGERPRINT_LENGTHS.get(wanted.length) : undefined;
  const own = fingerprints.find(({ name }) => name === algorithm);
  if (!own) return { kind: 'unknown', algorithm: '' };
  if (own.hex !== wanted) return { kind: 'mismatch', algorithm: own.name };
  return { kind: own.weak ? 'matchWeak' : 'match', algorithm: own.name };
}
