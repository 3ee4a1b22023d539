import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { Services } from '../services.ts';
import { createFakeServices } from '../testing/fakeServices.ts';
import { createAccountImages } from './accountImages.ts';

const ANA = { companyName: 'Corvane AG', email: 'ana@corvane.example', deviceId: 'laptop' };

let services: Services;
beforeEach(() => {
  services = createFakeServices();
});

function write(path: string, content: string): string {
  const file = join(services.paths.appData, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  return Buffer.from(content).toString('base64');
}

function ask(
  channel: 'get-totp-qr-image' | 'delete-totp-qr-image' | 'get-account-icon-image',
  account: Record<string, string>,
) {
  const { requests } = createAccountImages(services).handlers;
  return requests[channel](undefined as never, account as never);
}

test('a QR image can be read and deleted', async () => {
  const b64 = write('qr/Corvane AG/ana@corvane.example/laptop.png', 'picture');
  expect(await ask('get-totp-qr-image', ANA)).toEqual({ ok: true, b64 });
  expect(await ask('delete-totp-qr-image', ANA)).toEqual({ ok: true });
  expect(await ask('delete-totp-qr-image', ANA)).toEqual({ ok: true });
  expect(await ask('get-totp-qr-image', ANA)).toEqual({ ok: false, error: 'QR code not found for this account.' });
});

test.each([{ deviceId: '' }, { deviceId: undefined }, { companyName: '..' }, { email: '../ana' }, { email: 'ana\0' }])(
  'no file outside the images is reached with %j',
  async (change) => {
    write('qr/outside.png', 'other');
    const account = { ...ANA, ...change } as Record<string, string>;
    for (const channel of ['get-totp-qr-image', 'delete-totp-qr-image'] as const) {
      expect(await ask(channel, account)).toEqual({ ok: false, error: 'Missing account info' });
    }
    expect(existsSync(join(services.paths.appData, 'qr/outside.png'))).toBe(true);
  },
);

test("the company's icon is the first picture by name", async () => {
  const none = { ok: false, error: 'No icon found for this account.' };
  expect(await ask('get-account-icon-image', ANA)).toEqual(none);
  write('icon/Corvane AG/ana@corvane.example/a.gif', 'gif');
  expect(await ask('get-account-icon-image', ANA)).toEqual(none);
  write('icon/Corvane AG/ana@corvane.example/c.PNG', 'png');
  const b64 = write('icon/Corvane AG/ana@corvane.example/b.jpeg', 'jpeg');
  expect(await ask('get-account-icon-image', ANA)).toEqual({ ok: true, b64, mime: 'image/jpeg' });
});
