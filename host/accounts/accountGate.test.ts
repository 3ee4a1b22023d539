import { expect, test } from 'vitest';
import { accountsStoreHasActiveAccount, readRequireAccount } from './accountGate.ts';

const utf16be = (text: string) => Buffer.from(text, 'utf16le').swap16();

test.each([
  [Buffer.from('TRUE\n'), true],
  [Buffer.from(' 0 '), false],
  [Buffer.from('\ufeff1\r\n'), true],
  [Buffer.from('\ufefftrue\r\n', 'utf16le'), true],
  [utf16be('\ufefffalse'), false],
  [Buffer.from('yes'), null],
  [Buffer.from('2'), null],
  [Buffer.from(''), null],
])('%j requires an account: %s', (bytes, required) => {
  expect(readRequireAccount(bytes)).toBe(required);
});

test('a UTF-16 file with an incomplete character cannot be read', () => {
  expect(() => readRequireAccount(Buffer.from([0xfe, 0xff, 0x00]))).toThrow();
});

test.each([
  ['{"active": false}\r\n{"active": true, "revoked": true}\r\n', true],
  ['{"active": "true"}\n{"active": 1}', false],
  ['half a line {"active": true\n\nnull', false],
])('%j holds an active account: %s', (store, active) => {
  expect(accountsStoreHasActiveAccount(Buffer.from(store))).toBe(active);
});
