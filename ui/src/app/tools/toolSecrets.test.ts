import { beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { decryptWidgetSecret, encryptWidgetSecret, sealLocally } from './toolSecrets.ts';

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.host('get-tool-pass-phrase', () => '');
});

/** Sealed by the first version of the client. */
const OLD_RECORD = {
  alg: 'AES-GCM',
  kdf: 'SHA-512',
  backend: 'renderer-webcrypto-fallback',
  pqMode: 'unavailable-fallback',
  iv: 'AAECAwQFBgcICQoL',
  cipherText: 'I+i2gV8VM12snxNekoAqJ1HiyZQADQh22Q==',
  fingerprint: 'a75ef59563637909',
};

test('the backend seals and opens its own records, which are handed back whole', async () => {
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
  ['answers nothing', {}],
  ['gives a record that holds no text', { secret: { kyberCiphertext: 'k' } }],
])('a backend that %s leaves the sealing to the page', async (_, answer) => {
  fake.backend('/widgets/crypto/encrypt', answer);
  const secret = await encryptWidgetSecret('secure-notes', 'größe 1');
  expect(Object.keys(secret)).toEqual(Object.keys(OLD_RECORD));
  expect(secret).toMatchObject({ backend: OLD_RECORD.backend, fingerprint: OLD_RECORD.fingerprint });
  expect(await decryptWidgetSecret('secure-notes', secret)).toBe('größe 1');
  await expect(decryptWidgetSecret('password-vault', secret)).rejects.toThrow();
});

test('old records open, and one without its parts reads as empty', async () => {
  expect(await decryptWidgetSecret('secure-notes', OLD_RECORD)).toBe('größe 1');
  expect(await decryptWidgetSecret('secure-notes', { backend: 'python-oqs', iv: 'x' })).toBe('');
});

test('without a shared secret only an installation that has a pass phrase can seal, and goes on to open that', async () => {
  fake.host('get-secret', () => Promise.reject(new Error('none')));
  await expect(sealLocally('secure-notes', 'x')).rejects.toThrow();
  fake.host('get-tool-pass-phrase', () => 'a-phrase');
  const secret = await sealLocally('secure-notes', 'x');
  fake.host('get-secret', () => 'test-secret');
  expect(await decryptWidgetSecret('secure-notes', secret)).toBe('x');
});
