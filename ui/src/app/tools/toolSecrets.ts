/**
 * How tools keep texts that nobody else may read. The backend seals them with its post-quantum keys; while it does not
 * answer, the page seals them itself, and opens those again without it.
 */
import { type Clock, systemClock } from '../clock.ts';
import { withinPatience } from '../patience.ts';
import { asRecord, fetchEndpointRecord } from '../requests.ts';

/** A sealed text. What the backend made belongs to it: the page keeps every field as it came. */
export type WidgetSecretRecord = Readonly<Record<string, unknown>>;

const MADE_BY_BACKEND = 'python-oqs';

/** Fails only when the page cannot seal either. */
export async function encryptWidgetSecret(
  widgetId: string,
  plaintext: string,
  clock: Clock = systemClock,
): Promise<WidgetSecretRecord> {
  const call = fetchEndpointRecord('POST /widgets/crypto/encrypt', { json: { widgetId, plaintext } });
  const secret = asRecord((await withinPatience(call, clock).catch(() => null))?.secret);
  return secret && holdsText(secret) ? { ...secret, backend: MADE_BY_BACKEND } : sealLocally(widgetId, plaintext);
}

/** Empty for a record that holds no text; fails when it does not open. */
export async function decryptWidgetSecret(
  widgetId: string,
  secret: WidgetSecretRecord,
  clock: Clock = systemClock,
): Promise<string> {
  if (!holdsText(secret)) return '';
  if (secret.backend !== MADE_BY_BACKEND && !secret.kyberCiphertext) return openLocally(widgetId, secret);
  const call = fetchEndpointRecord('POST /widgets/crypto/decrypt', { json: { widgetId, secret } });
  const { plaintext } = await withinPatience(call, clock);
  return typeof plaintext === 'string' ? plaintext : '';
}

const holdsText = (secret: WidgetSecretRecord): boolean =>
  Boolean(secret.cipherText && (secret.iv || secret.kyberCiphertext));

/** Seals without the backend. The record opens on this installation only, and only for the same tool. */
export async function sealLocally(widgetId: string, plaintext: string): Promise<WidgetSecretRecord> {
  const [passPhrase] = await passPhrases();
  if (!passPhrase) throw new Error('This installation has nothing to seal with.');
  const keyBytes = await deriveWidgetKey(widgetId, passPhrase);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const cipherText = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await aesKey(keyBytes), utf8(plaintext));
  return {
    alg: 'AES-GCM',
    kdf: 'SHA-512',
    backend: 'renderer-webcrypto-fallback',
    pqMode: 'unavailable-fallback',
    iv: toBase64(iv),
    cipherText: toBase64(new Uint8Array(cipherText)),
    fingerprint: await fingerprint(keyBytes, `${widgetId}:${plaintext}`),
  };
}

export async function openLocally(widgetId: string, { iv, cipherText }: WidgetSecretRecord): Promise<string> {
  let failure: unknown = new Error('This installation has nothing to open it with.');
  for (const passPhrase of await passPhrases()) {
    try {
      const key = await aesKey(await deriveWidgetKey(widgetId, passPhrase));
      const opened = await crypto.subtle.decrypt(
        { name: 'AES-GCM', iv: fromBase64(String(iv)) },
        key,
        fromBase64(String(cipherText)),
      );
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(opened);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

/** The shared secret, then the one for records from times without it; either may be missing. */
async function passPhrases(): Promise<string[]> {
  const bridge = globalThis.desktopBridge;
  const asked = [bridge?.getSecret?.(), bridge?.getToolPassPhrase?.()];
  const answers = await Promise.all(asked.map((answer) => Promise.resolve(answer).catch(() => '')));
  return answers.filter((answer): answer is string => Boolean(answer));
}

async function deriveWidgetKey(widgetId: string, passPhrase: string): Promise<Uint8Array<ArrayBuffer>> {
  const digest = await crypto.subtle.digest('SHA-512', utf8(`${passPhrase}:${widgetId}:v1`));
  return new Uint8Array(digest, 0, 32);
}

const aesKey = (bytes: BufferSource): Promise<CryptoKey> =>
  crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt']);

async function fingerprint(keyBytes: BufferSource, text: string): Promise<string> {
  const key = await crypto.subtle.importKey('raw', keyBytes, { name: 'HMAC', hash: 'SHA-512' }, false, ['sign']);
  const bytes = new Uint8Array(await crypto.subtle.sign('HMAC', key, utf8(text)), 0, 8);
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const utf8 = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);
const toBase64 = (bytes: Uint8Array): string => btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
