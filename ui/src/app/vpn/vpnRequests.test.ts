import { beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { buildVpnCommand, connectReplyError, forceDisconnect, isQrImageReply } from './vpnRequests.ts';

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});

const ok = (body: unknown, body_type = 'json') => ({ ...failed(200, body), ok: true, body_type });

test('a connect names its profile twice, and the code only when there is one', () => {
  const base = { email: 'a', companyid: 'c', licenseid: 'l', commonname: 'n', name: 'Office', profile: 'Office.ovpn' };
  const command = { ...base, action: 'connect', 'connect-Office.ovpn': 'connect-Office.ovpn' };
  expect(buildVpnCommand(base)).toEqual(command);
  expect(buildVpnCommand(base, '123456')).toEqual({ ...command, mfa: '123456' });
});

test.each([
  ['taken', ok({}), ''],
  ['a QR picture', ok('iVBORw0', 'base64'), ''],
  ['answered well, with an error', ok({ error: ' No licence ' }), 'No licence'],
  ['answered well, with a blank error', ok({ error: ' ' }), 'fallback'],
  ['refused in a text', failed(500, ' Busy '), 'Busy'],
  ['refused with a message', failed(500, { error: '', message: 'Later' }), 'Later'],
  ['refused without a word', failed(500, null), 'fallback'],
])('a connect that was %s', (_name, reply, error) => expect(connectReplyError(reply, 'fallback')).toBe(error));

test('a picture asks to scan it first', () => {
  const picture = { ...ok('iVBORw0', 'base64'), headers: { 'content-type': 'Image/PNG' } };
  expect([picture, { ...picture, ok: false }, ok({})].map(isQrImageReply)).toEqual([true, false, false]);
});

test('a disconnect that names an error has failed', async () => {
  fake.backend('/disconnect_force', { error: 'Tunnel is stuck' });
  await expect(forceDisconnect()).rejects.toThrow('Tunnel is stuck');
  fake.backend('/disconnect_force', {});
  await forceDisconnect();
});
