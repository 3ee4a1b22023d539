/** Everything that the client knows about the connection, and the part of it that the pages see. */
import type { PageLog } from '../pageLog.ts';
import { createStore, type Readable } from '../store.ts';
import { type ConnectAssist, IDLE_CONNECT_ASSIST } from './connectAssist.ts';
import type { ConnectionContext } from './connectionContext.ts';
import { displayStatusLabel, statusToneOf, type TunnelStatus } from './connectionStatus.ts';
import { IDLE_CONNECT_PROGRESS } from './connectProgress.ts';
import type { ConnectProgress, NetworkState } from './networkRuntime.ts';
import type { ConnectionDataRecord } from './vpnRequests.ts';

export interface RuntimeState {
  /** False without an account, or without its start-up data. */
  enabled: boolean;
  context: ConnectionContext;
  activePage: string;
  label: TunnelStatus;
  reconnecting: boolean;
  lastError: string;
  connectionData: ConnectionDataRecord | null;
  /** A command of the user has not been answered yet. */
  actionPending: boolean;
  /** Until then, the power button ignores clicks. */
  lockedUntil: number;
  progress: ConnectProgress;
  /** The current connect was sent with an MFA code. */
  withCode: boolean;
  /** An attempt has failed, and the next one has not been sent yet. */
  retrying: boolean;
  assist: ConnectAssist;
  abortedMfaNotificationSuppressUntil: number;
  successNotificationSuppressUntil: number;
}

export interface RuntimeStore extends Readable<RuntimeState> {
  change(changes: Partial<RuntimeState>): void;
  /** Changes the status of the tunnel, and resets what depended on the previous one. */
  show(label: TunnelStatus, changes?: Partial<RuntimeState>): void;
}

export function createRuntimeStore(context: ConnectionContext, log: PageLog): RuntimeStore {
  const { getState, setState, subscribe } = createStore<RuntimeState>({
    enabled: false,
    context,
    activePage: '',
    label: 'DISCONNECTED',
    reconnecting: false,
    lastError: '',
    connectionData: null,
    actionPending: false,
    lockedUntil: 0,
    progress: IDLE_CONNECT_PROGRESS,
    withCode: false,
    retrying: false,
    assist: IDLE_CONNECT_ASSIST,
    abortedMfaNotificationSuppressUntil: 0,
    successNotificationSuppressUntil: 0,
  });
  const change = (changes: Partial<RuntimeState>) => setState({ ...getState(), ...changes });
  return {
    getState,
    subscribe,
    change,
    show(label, changes) {
      const isDown = statusToneOf(label) === 'disconnected';
      if (isDown && getState().lockedUntil > 0) {
        log('Unlocked interaction state because runtime is disconnected');
      }
      // An error from during the connection does not explain its end.
      const hasEnded = isDown && getState().label === 'CONNECTED';
      change({
        label,
        reconnecting: false,
        ...(isDown && { connectionData: null, lockedUntil: 0 }),
        ...(hasEnded && { lastError: '' }),
        ...changes,
      });
    },
  };
}

export function shownState(state: RuntimeState): NetworkState {
  const { enabled, context, label, actionPending, assist } = state;
  const { phase } = assist;
  return {
    statusTone: statusToneOf(label),
    statusLabel: displayStatusLabel(label),
    rawStatusLabel: label,
    reconnecting: state.reconnecting,
    actionPending,
    lastError: state.lastError,
    connectionData: state.connectionData,
    connectProgress: state.progress,
    powerButtonDisabled:
      !enabled || (actionPending && !['CONNECTING', 'DISCONNECTING', 'DISCONNECTED'].includes(label)),
    hasIdentity: context.hasIdentity,
    hasMfa: context.hasMfa,
    connectAssistPhase: phase,
    isPreparingConnect: phase === 'preparing-refresh' || phase === 'loading-qr',
    isAwaitingMfa: phase === 'awaiting-mfa' || phase === 'submitting-mfa',
    isSubmittingMfa: phase === 'submitting-mfa',
    mfaError: assist.mfaError,
    connectQrOpen: phase === 'loading-qr' || phase === 'showing-qr',
    connectQrLoading: phase === 'loading-qr',
    connectQrImageUrl: assist.qrImageUrl,
    connectQrError: assist.qrError,
    abortedMfaNotificationSuppressUntil: state.abortedMfaNotificationSuppressUntil,
    successNotificationSuppressUntil: state.successNotificationSuppressUntil,
  };
}

export const isSameState = (a: NetworkState, b: NetworkState): boolean =>
  (Object.keys(a) as (keyof NetworkState)[]).every((field) => Object.is(a[field], b[field]));
