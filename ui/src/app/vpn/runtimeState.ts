/** All that the runtime holds of the connection, and what the pages see of it. */
import { type ConnectAssist, IDLE_CONNECT_ASSIST } from './connectAssist.ts';
import type { ConnectionContext } from './connectionContext.ts';
import { displayStatusLabel, statusToneOf, type TunnelStatus } from './connectionStatus.ts';
import { IDLE_CONNECT_PROGRESS } from './connectProgress.ts';
import type { ConnectProgress, NetworkState } from './networkRuntime.ts';
import type { ConnectionDataRecord } from './vpnRequests.ts';

export interface RuntimeState {
  label: TunnelStatus;
  reconnecting: boolean;
  lastError: string;
  connectionData: ConnectionDataRecord | null;
  /** A command of the user's has not been answered yet. */
  actionPending: boolean;
  progress: ConnectProgress;
  assist: ConnectAssist;
  abortedMfaNotificationSuppressUntil: number;
  successNotificationSuppressUntil: number;
}

export const DISCONNECTED: RuntimeState = {
  label: 'DISCONNECTED',
  reconnecting: false,
  lastError: '',
  connectionData: null,
  actionPending: false,
  progress: IDLE_CONNECT_PROGRESS,
  assist: IDLE_CONNECT_ASSIST,
  abortedMfaNotificationSuppressUntil: 0,
  successNotificationSuppressUntil: 0,
};

export function shownState(
  { label, actionPending, progress, assist, ...state }: RuntimeState,
  { hasIdentity, hasMfa }: ConnectionContext,
  enabled: boolean,
): NetworkState {
  const { phase } = assist;
  return {
    ...state,
    statusTone: statusToneOf(label),
    statusLabel: displayStatusLabel(label),
    rawStatusLabel: label,
    actionPending,
    connectProgress: progress,
    powerButtonDisabled:
      !enabled || (actionPending && !['CONNECTING', 'DISCONNECTING', 'DISCONNECTED'].includes(label)),
    hasIdentity,
    hasMfa,
    connectAssistPhase: phase,
    isPreparingConnect: phase === 'preparing-refresh' || phase === 'loading-qr',
    isAwaitingMfa: phase === 'awaiting-mfa' || phase === 'submitting-mfa',
    isSubmittingMfa: phase === 'submitting-mfa',
    mfaError: assist.mfaError,
    connectQrOpen: phase === 'loading-qr' || phase === 'showing-qr',
    connectQrLoading: phase === 'loading-qr',
    connectQrImageUrl: assist.qrImageUrl,
    connectQrError: assist.qrError,
  };
}

export const isSameState = (a: NetworkState, b: NetworkState): boolean =>
  (Object.keys(a) as (keyof NetworkState)[]).every((field) => Object.is(a[field], b[field]));
