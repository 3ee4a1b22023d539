/** Cleans the texts of profiles and identities before they are compared or sent. */
import { plainText } from '../plainText.ts';

/** Like `plainText`, but also repairs wrongly decoded UTF-8, so that equal names are equal texts. */
export const cleanText = (value: unknown): string => repairedUtf8(plainText(value)).normalize('NFC');

export const cleanLowerText = (value: unknown): string => cleanText(value).toLowerCase();

/** A profile's name: its file name without ".ovpn" or ".log". */
export const profileStem = (value: unknown): string => cleanText(value).replace(/\.(ovpn|log)$/i, '');

/** The file name of a profile. An empty name stays empty. */
export const withOvpnExtension = (name: string): string =>
  name === '' || /\.ovpn$/i.test(name) ? name : `${name}.ovpn`;

const strictUtf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** Repairs UTF-8 that was decoded as Latin-1, and returns any other text unchanged. */
export function repairedUtf8(text: string): string {
  const codes = Uint16Array.from(text, (character) => Math.min(character.codePointAt(0) ?? 0, 0xffff));
  if (codes.every((code) => code < 0x80) || codes.some((code) => code > 0xff)) return text;
  try {
    return strictUtf8.decode(Uint8Array.from(codes));
  } catch {
    return text;
  }
}
