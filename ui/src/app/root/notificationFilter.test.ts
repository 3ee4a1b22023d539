import { expect, test } from 'vitest';
import { shouldHideNotification } from './notificationFilter.ts';

test('notices about a connection that the user has ended are hidden for a while', () => {
  const until = { abortedMfaNotificationSuppressUntil: 10, successNotificationSuppressUntil: 20 };
  const hidden = (message: unknown, now: number) => shouldHideNotification(message, until, now);
  expect([
    hidden(' Wrong MFA code. ', 9),
    hidden('Wrong MFA code', 10),
    hidden('VPN Connected Successfully', 19),
  ]).toEqual([true, false, true]);
  expect([hidden(undefined, 0), hidden('Disk full', 0)]).toEqual([false, false]);
});
