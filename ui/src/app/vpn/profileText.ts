/** How the texts of profiles and identities are read before they are compared or sent. */
import { plainText } from '../plainText.ts';

/** As `plainText`, with UTF-8 that was once read as Latin-1 repaired, so that equal names compare equal. */
export const cleanText = (value: unknown): string => repairedUtf8(plainText(value)).normalize('NFC');

export const cleanLowerText = (value: unknown): string => cleanText(value).toLowerCase();

/** A profile's name: its file name without ".ovpn" or ".log". */
export const profileStem = (value: unknown): string => cleanText(value).replace(/\.(ovpn|log)$/i, '');

/** The name of a profile's file; no name stays none. */
export const ensureOvpnName = (name: string): string => (name === '' || /\.ovpn$/i.test(name) ? name : `${name}.ovpn`);

const strictUtf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** UTF-8 that was once read as Latin-1, read again as what it is. Any other text comes back as it was. */
export function repairedUtf8(text: string): string {
  const codes = Uint16Array.from(text, (character) => Math.min(character.codePointAt(0) ?? 0, 0xffff));
  if (codes.every((code) => code < 0x80) || codes.some((code) => code > 0xff)) return text;
  try {
    return strictUtf8.decode(Uint8Array.from(codes));
  } catch {
    return text;
  }
}
