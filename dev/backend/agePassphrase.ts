/** Passphrases for age files. The library supports them too, but blocks the whole backend while it derives the key. */
import { createCipheriv, createDecipheriv, randomBytes, scrypt } from 'node:crypto';
import { promisify } from 'node:util';
import { type Identity, type Recipient, Stanza } from 'age-encryption';
import { FileFault } from './world.ts';

const KIND = 'scrypt';
/** A file with a higher work factor could be an attempt to exhaust the computer. */
const HEAVIEST = 20;
const CIPHER = 'chacha20-poly1305';
/** Each key encrypts only one message, so the nonce can be constant. */
const NONCE = Buffer.alloc(12);
const TAG_BYTES = 16;

/** Each step of the work factor doubles the time that a guess takes. */
export const sealedBy = (passphrase: string, workFactor: number): Recipient => ({
  async wrapFileKey(fileKey) {
    const salt = randomBytes(16);
    const key = await deriveKey(passphrase, salt, workFactor);
    const cipher = createCipheriv(CIPHER, key, NONCE, { authTagLength: TAG_BYTES });
    const body = Buffer.concat([cipher.update(fileKey), cipher.final(), cipher.getAuthTag()]);
    return [new Stanza([KIND, salt.toString('base64').replaceAll('=', ''), String(workFactor)], new Uint8Array(body))];
  },
});

export const openedBy = (passphrase: string): Identity => ({
  async unwrapFileKey([stanza, ...others]) {
    const [kind, salt = '', factor = ''] = stanza?.args ?? [];
    if (!stanza || kind !== KIND) throw new FileFault('not_passphrase');
    if (others.length > 0 || !/^[1-9]\d*$/.test(factor)) throw new FileFault('damaged');
    if (Number(factor) > HEAVIEST) throw new FileFault('too_heavy', factor);
    const key = await deriveKey(passphrase, Buffer.from(salt, 'base64'), Number(factor));
    const decipher = createDecipheriv(CIPHER, key, NONCE, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(stanza.body.slice(-TAG_BYTES));
    try {
      return new Uint8Array(Buffer.concat([decipher.update(stanza.body.slice(0, -TAG_BYTES)), decipher.final()]));
    } catch {
      throw new FileFault('wrong_passphrase');
    }
  },
});

function deriveKey(passphrase: string, salt: Buffer, factor: number): Promise<Buffer> {
  const N = 2 ** factor;
  const label = Buffer.from('age-encryption.org/v1/scrypt');
  const work = promisify<string, Buffer, number, object, Buffer>(scrypt);
  return work(passphrase, Buffer.concat([label, salt]), 32, { N, r: 8, p: 1, maxmem: 2048 * N });
}
