import { beforeEach, expect, test } from 'vitest';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { buildVpnCommand, connectReplyError, forceDisconnect, isQrImageReply } from './vpnRequests.ts';

let fake: FakeBridge;
beforeEach(() => {
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
});

const ok = (body: unknown, body_type = 'json') => ({ ...failed(200, body), ok: true, body_type });

test('a connect request contains its profile twice, and the code if there is one', () => {
  const base = { email: 'a', companyid: 'c', licenseid: 'l', commonname: 'n', name: 'Office', profile: 'Office.ovpn' };
  const command = { ...base, action: 'connect', 'connect-Office.ovpn': 'connect-Office.ovpn' };
  expect(buildVpnCommand(base)).toEqual(command);
  expect(buildVpnCommand(base, '123456')).toEqual({ ...command, mfa: '123456' });
});

test.each([
  ['accepted', ok({}), ''],
  ['answered with a QR code', ok('iVBORw0', 'base64'), ''],
  ['accepted with an error', ok({ error: ' No licence ' }), 'No licence'],
  ['accepted with an empty error', ok({ error: ' ' }), 'fallback'],
  ['refused with a text', failed(500, ' Busy '), 'Busy'],
  ['refused with a message', failed(500, { error: '', message: 'Later' }), 'Later'],
  ['refused without a reason', failed(500, null), 'fallback'],
])('a connect that was %s', (_name, reply, error) => expect(connectReplyError(reply, 'fallback')).toBe(error));

test('an image in the answer is a QR code to scan first', () => {
  const picture = { ...ok('iVBORw0', 'base64'), headers: { 'content-type': 'Image/PNG' } };
  expect([picture, { ...picture, ok: false }, ok({})].map(isQrImageReply)).toEqual([true, false, false]);
});

test('a disconnect fails if its answer contains an error', async () => {
  fake.backend('/disconnect_force', { error: 'Tunnel is stuck' });
  await expect(forceDisconnect()).rejects.toThrow('Tunnel is stuck');
  fake.backend('/disconnect_force', {});
  await forceDisconnect();
});
