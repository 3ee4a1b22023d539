/** The texts for the codes of the broker. */
import type { TFunction } from 'i18next';
import type { RdpSessionEvent } from '../../../../contract/index.ts';
import type { TextKey } from '../i18n.ts';

const DENIALS = new Map<string, TextKey>([
  ['rejected_by_user', 'widgets.content.rdp.deniedRejectedByUser'],
  ['consent_timeout', 'widgets.content.rdp.deniedConsentTimeout'],
  ['target_offline', 'widgets.content.rdp.deniedTargetOffline'],
  ['target_busy', 'widgets.content.rdp.deniedTargetBusy'],
  ['policy_denied', 'widgets.content.rdp.deniedPolicy'],
  ['self_target', 'widgets.content.rdp.deniedSelfTarget'],
  ['unsupported_session_type', 'widgets.content.rdp.deniedUnsupportedSessionType'],
  ['session_type_unconfirmed', 'widgets.content.rdp.deniedSessionTypeUnconfirmed'],
  ['access_code_rejected', 'widgets.content.rdp.deniedAccessCode'],
  ['unattended_off', 'widgets.content.rdp.deniedUnattendedOff'],
]);

const FAILURES = new Map<string, TextKey>([
  ['ticket_expired', 'widgets.content.rdp.failedTicketExpired'],
  ['peer_disconnected', 'widgets.content.rdp.failedPeerDisconnected'],
  ['relay_error', 'widgets.content.rdp.failedRelayError'],
  ['internal_error', 'widgets.content.rdp.failedInternalError'],
]);

const BROKER_ERRORS = new Map<string, TextKey>([
  ['signature_invalid', 'widgets.content.rdp.brokerErrors.signatureInvalid'],
  ['clock_skew', 'widgets.content.rdp.brokerErrors.clockSkew'],
  ['expected_hello', 'widgets.content.rdp.brokerErrors.connectionReset'],
  ['malformed_message', 'widgets.content.rdp.brokerErrors.connectionReset'],
  ['protocol_version_unsupported', 'widgets.content.rdp.brokerErrors.clientTooOld'],
  ['verifier_unavailable', 'widgets.content.rdp.brokerErrors.verifierUnavailable'],
]);

export function rdpDenialText(t: TFunction, reason: string): string {
  const key = DENIALS.get(reason);
  return key ? t(key) : t('widgets.content.rdp.deniedUnknown', { reason: reason || 'unknown' });
}

/** `local`: the reason is a problem of this computer. */
export function rdpFailureText(t: TFunction, reason: string, local: boolean): string {
  if (local && reason) return t('widgets.content.rdp.failedLocally', { reason });
  const key = FAILURES.get(reason);
  return key ? t(key) : t('widgets.content.rdp.failedUnknown', { reason: reason || 'unknown' });
}

/** A code without a text is shown unchanged. */
export function rdpBrokerErrorText(t: TFunction, code: string): string {
  const key = BROKER_ERRORS.get(code.trim());
  return key ? t(key) : code.trim();
}

/** Who requests access to this computer; empty if it is unknown. */
export const requesterName = ({ from_email, from_device_id }: RdpSessionEvent): string =>
  from_email || from_device_id || '';
