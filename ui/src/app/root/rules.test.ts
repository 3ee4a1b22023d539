import { expect, test } from 'vitest';
import { readQueryParams } from '../vpn/startupData.ts';
import { shouldHideNotification } from './notificationFilter.ts';

test('the window’s query keeps what the sign-in wrote', () => {
  expect(readQueryParams('?email=%22ana%2Bvpn%40acme.example%22&name=A+b&name=100%2525&constructor=x')).toEqual({
    email: ['ana+vpn@acme.example'],
    name: ['A b', '100%25'],
    constructor: ['x'],
  });
});

test('notices about a connection that the user gave up stay hidden for a while', () => {
  const until = { abortedMfaNotificationSuppressUntil: 10, successNotificationSuppressUntil: 20 };
  const hidden = (message: unknown, now: number) => shouldHideNotification(message, until, now);
  expect([
    hidden(' Wrong MFA code. ', 9),
    hidden('Wrong MFA code', 10),
    hidden('VPN Connected Successfully', 19),
  ]).toEqual([true, false, true]);
  expect([hidden(undefined, 0), hidden('Disk full', 0)]).toEqual([false, false]);
});
