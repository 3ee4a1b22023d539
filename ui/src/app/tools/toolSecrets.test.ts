import { beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { decryptWidgetSecret, encryptLocally, encryptWidgetSecret } from './toolSecrets.ts';

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.host('get-tool-pass-phrase', () => '');
});

/** Encrypted by the first version of the client. */
const OLD_RECORD = {
  alg: 'AES-GCM',
  kdf: 'SHA-512',
  backend: 'renderer-webcrypto-fallback',
  pqMode: 'unavailable-fallback',
  iv: 'AAECAwQFBgcICQoL',
  cipherText: 'I+i2gV8VM12snxNekoAqJ1HiyZQADQh22Q==',
  fingerprint: 'a75ef59563637909',
};

test('the backend encrypts texts, and gets the complete record back to decrypt it', async () => {
  fake.backend('/widgets/crypto/encrypt', {
    secret: { kyberCiphertext: 'k', cipherText: 'c', backend: 'other', v: 2 },
  });
  fake.backend('/widgets/crypto/decrypt', { plaintext: 'pw' });
  const secret = await encryptWidgetSecret('secure-notes', 'pw');
  expect(secret).toEqual({ kyberCiphertext: 'k', cipherText: 'c', backend: 'python-oqs', v: 2 });
  expect(await decryptWidgetSecret('secure-notes', secret)).toBe('pw');
  expect(fake.calls.at(-1)?.json).toEqual({ widgetId: 'secure-notes', secret });
  fake.backend('/widgets/crypto/decrypt', failed(500, {}));
  await expect(decryptWidgetSecret('secure-notes', secret)).rejects.toThrow();
});

test.each([
  ['fails', failed(500, {})],
  ['returns nothing', {}],
  ['returns a record without a text', { secret: { kyberCiphertext: 'k' } }],
])('if the backend %s, the page encrypts the text', async (_, answer) => {
  fake.backend('/widgets/crypto/encrypt', answer);
  const secret = await encryptWidgetSecret('secure-notes', 'größe 1');
  expect(Object.keys(secret)).toEqual(Object.keys(OLD_RECORD));
  expect(secret).toMatchObject({ backend: OLD_RECORD.backend, fingerprint: OLD_RECORD.fingerprint });
  expect(await decryptWidgetSecret('secure-notes', secret)).toBe('größe 1');
  await expect(decryptWidgetSecret('password-vault', secret)).rejects.toThrow();
});

test('old records can be decrypted, and incomplete ones are empty', async () => {
  expect(await decryptWidgetSecret('secure-notes', OLD_RECORD)).toBe('größe 1');
  expect(await decryptWidgetSecret('secure-notes', { backend: 'python-oqs', iv: 'x' })).toBe('');
});

test('without a shared secret, the page encrypts with the pass phrase, and can still decrypt the text later', async () => {
  fake.host('get-secret', () => Promise.reject(new Error('none')));
  await expect(encryptLocally('secure-notes', 'x')).rejects.toThrow();
  fake.host('get-tool-pass-phrase', () => 'a-phrase');
  const secret = await encryptLocally('secure-notes', 'x');
  fake.host('get-secret', () => 'test-secret');
  expect(await decryptWidgetSecret('secure-notes', secret)).toBe('x');
});
