/**
 * Encrypts the private texts of tools. The backend does this with post-quantum keys. While it does not answer, the page
 * encrypts the texts itself, and can later decrypt them without the backend.
 */
import { type Clock, systemClock } from '../clock.ts';
import { withinPatience } from '../patience.ts';
import { asRecord, fetchEndpointRecord } from '../requests.ts';

/** An encrypted text. The page keeps all fields, because the backend needs them to decrypt it. */
export type WidgetSecretRecord = Readonly<Record<string, unknown>>;

const MADE_BY_BACKEND = 'python-oqs';

/** Only fails if the page cannot encrypt the text either. */
export async function encryptWidgetSecret(
  widgetId: string,
  plaintext: string,
  clock: Clock = systemClock,
): Promise<WidgetSecretRecord> {
  const call = fetchEndpointRecord('POST /widgets/crypto/encrypt', { json: { widgetId, plaintext } });
  const secret = asRecord((await withinPatience(call, clock).catch(() => null))?.secret);
  return secret && holdsText(secret) ? { ...secret, backend: MADE_BY_BACKEND } : encryptLocally(widgetId, plaintext);
}

/** Returns an empty text for an incomplete record. Fails if the record cannot be decrypted. */
export async function decryptWidgetSecret(
  widgetId: string,
  secret: WidgetSecretRecord,
  clock: Clock = systemClock,
): Promise<string> {
  if (!holdsText(secret)) return '';
  if (secret.backend !== MADE_BY_BACKEND && !secret.kyberCiphertext) return decryptLocally(widgetId, secret);
  const call = fetchEndpointRecord('POST /widgets/crypto/decrypt', { json: { widgetId, secret } });
  const { plaintext } = await withinPatience(call, clock);
  return typeof plaintext === 'string' ? plaintext : '';
}

const holdsText = (secret: WidgetSecretRecord): boolean =>
  Boolean(secret.cipherText && (secret.iv || secret.kyberCiphertext));

/** Encrypts a text without the backend. Only the same tool on the same installation can decrypt it. */
export async function encryptLocally(widgetId: string, plaintext: string): Promise<WidgetSecretRecord> {
  const [passPhrase] = await passPhrases();
  if (!passPhrase) throw new Error('This installation has no secret for encryption.');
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

export async function decryptLocally(widgetId: string, { iv, cipherText }: WidgetSecretRecord): Promise<string> {
  let failure: unknown = new Error('This installation has no secret for decryption.');
  for (const passPhrase of await passPhrases()) {
    try {
      const key = await aesKey(await deriveWidgetKey(widgetId, passPhrase));
      const plaintext = await crypto.subtle.decrypt(
        { name: 'AES-GCM', iv: fromBase64(String(iv)) },
        key,
        fromBase64(String(cipherText)),
      );
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(plaintext);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

/** The shared secret, and the pass phrase for records from before there was one. Either may be missing. */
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
