/** Decides which of the backend's reports about the tunnel are believed. */
import type { VpnStatusEvent } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';
import { isFailureLabel, normalizeStatusLabel, statusToneOf, type TunnelStatus } from './connectionStatus.ts';
import { GENERIC_CONNECT_FAILURE } from './connectProgress.ts';
import type { ConnectionLogRecord } from './startupSelection.ts';

/** The results of consecutive polls while connected. */
interface StatusPollTracker {
  reconnecting: boolean;
  misses: number;
  /** Several consecutive polls have found no tunnel, so it has ended. */
  drop: boolean;
  /** False after a pushed "connected", until the log contains it too. */
  confirmed: boolean;
  unconfirmedPolls: number;
}

export const CONFIRMED_POLLS: StatusPollTracker = {
  reconnecting: false,
  misses: 0,
  drop: false,
  confirmed: true,
  unconfirmedPolls: 0,
};
export const UNCONFIRMED_POLLS: StatusPollTracker = { ...CONFIRMED_POLLS, confirmed: false };

const MISSES_BEFORE_DROP = 2;
const UNTRUSTED_POLLS = 7;

export function advanceStatusPollTracker(label: TunnelStatus, tracker: StatusPollTracker): StatusPollTracker {
  if (label === 'CONNECTED') return CONFIRMED_POLLS;
  if (!tracker.confirmed && tracker.unconfirmedPolls < UNTRUSTED_POLLS) {
    return { ...UNCONFIRMED_POLLS, unconfirmedPolls: tracker.unconfirmedPolls + 1 };
  }
  if (label === 'CONNECTING') return { ...CONFIRMED_POLLS, reconnecting: true };
  const misses = tracker.misses + 1;
  if (misses >= MISSES_BEFORE_DROP) return { ...CONFIRMED_POLLS, drop: true };
  return { ...CONFIRMED_POLLS, misses, reconnecting: tracker.reconnecting };
}

/**
 * A single poll without a tunnel does not end a connection: that takes a push, a failure or several polls.
 * The exception is a tunnel that the backend was already closing.
 */
export function shouldAdoptPolledStatus(current: TunnelStatus, polled: TunnelStatus): boolean {
  if (polled === 'CONNECTED') return true;
  if (current === 'CONNECTED') return false;
  return polled === 'CONNECTING' || (current === 'DISCONNECTING' && polled === 'DISCONNECTED');
}

interface PolledStatus {
  label: TunnelStatus;
  /** Why the tunnel failed, or an empty text. */
  failure: string;
  authFailed: boolean;
}

export function readPolledStatus(log: ConnectionLogRecord | null): PolledStatus {
  const label = normalizeStatusLabel(log?.connection);
  const issue = plainText(log?.issue_message);
  return {
    label,
    failure: isFailureLabel(label) ? issue || GENERIC_CONNECT_FAILURE : '',
    authFailed: issue.toUpperCase() === 'AUTH FAILED',
  };
}

/** Whether a connect failed because of its MFA code. `current` is the status before the poll. */
export function isWrongMfaOutcome(current: TunnelStatus, { label, authFailed }: PolledStatus): boolean {
  if (statusToneOf(current) === 'disconnected') return authFailed || label === 'ERROR' || label === 'DISCONNECTED';
  return authFailed && statusToneOf(label) === 'disconnected';
}

/** Returns null for messages that are not about the status of the tunnel. */
export function readVpnStatusEvent(event: VpnStatusEvent): { label: TunnelStatus; reason: string } | null {
  if (!('state' in event)) return null;
  const reason = event.abort ? event.reason.trim() : '';
  if (!reason && !event.state.trim()) return null;
  return { label: reason ? 'ERROR' : normalizeStatusLabel(event.state), reason };
}
