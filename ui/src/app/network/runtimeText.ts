import { t } from 'i18next';
import type { TextKey } from '../i18n.ts';
import { shownError } from '../shownError.ts';

/** The client's own errors. Those of the backend are not translated. */
const TEXTS: Record<string, TextKey> = {
  'The connection did not start.': 'shell.network.errors.notStarted',
  'Gateway unreachable.': 'shell.network.errors.gateway',
  'The server did not finish authenticating this device.': 'shell.network.errors.authentication',
  'The tunnel did not finish starting.': 'shell.network.errors.tunnel',
  'Selected profile is missing required connection data.': 'shell.network.errors.profile',
  'Failed to change VPN state.': 'shell.network.errors.change',
  'Failed to start connection.': 'shell.network.progress.failed',
  'Failed to connect with MFA.': 'shell.network.progress.failed',
  'Wrong MFA code.': 'shell.network.mfa.wrongCode',
  'QR code is unavailable for this profile.': 'shell.network.qr.unavailableForProfile',
  'Failed to load QR code.': 'shell.network.qr.loadFailed',
};

/** Translates an error of the connection. */
export function runtimeText(text: string): string {
  const known = TEXTS[text];
  return known ? t(known) : shownError(text);
}
