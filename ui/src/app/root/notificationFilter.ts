import { plainText } from '../plainText.ts';
import type { NetworkState } from '../vpn/networkRuntime.ts';

const WRONG_MFA = ['either you inserted the wrong mfa code', 'wrong mfa code'];
const CONNECTED = ['connection successful', 'connected successfully', 'connected successfull'];

type Suppression = Pick<NetworkState, 'abortedMfaNotificationSuppressUntil' | 'successNotificationSuppressUntil'>;

/** Hides late notices about a connection that the user has just ended. */
export function shouldHideNotification(message: unknown, suppression: Suppression, now: number): boolean {
  const text = plainText(message).toLowerCase();
  const says = (phrases: string[]) => phrases.some((phrase) => text.includes(phrase));
  return (
    (now < suppression.abortedMfaNotificationSuppressUntil && says(WRONG_MFA)) ||
    (now < suppression.successNotificationSuppressUntil && says(CONNECTED))
  );
}
