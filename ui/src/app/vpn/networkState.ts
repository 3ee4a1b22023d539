/** What the pages see of the VPN connection. */
import type { ConnectionTone } from '../../../../contract/index.ts';
import type { TunnelStatus } from './connectionStatus.ts';
import type { ConnectionDataRecord } from './vpnRequests.ts';

export type ConnectStage = 'requested' | 'gateway' | 'authenticating' | 'tunnel' | 'connected';

export interface ConnectProgress {
  /** A connect is running, or its result is shown. */
  active: boolean;
  /** The progress bar is fading out. */
  leaving: boolean;
  stage: ConnectStage | '';
  /** Starts at 1. */
  attempt: number;
  maxAttempts: number;
  /** The latest failure. */
  message: string;
  failed: boolean;
}

export interface LiveTraffic {
  uploadBytesPerSec: number;
  downloadBytesPerSec: number;
  totalUploadBytes: number;
  totalDownloadBytes: number;
  lastSampleTs: number;
}

/** Bytes per second at one time. */
export interface TrafficSample {
  at: number;
  down: number;
  up: number;
}

/** The values that change every second while connected. */
export interface LiveConnection {
  sessionSeconds: number;
  liveTraffic: LiveTraffic;
  /** The last hour, starting with the oldest. */
  trafficSamples: readonly TrafficSample[];
}

export type ConnectAssistPhase =
  'idle' | 'preparing-refresh' | 'awaiting-mfa' | 'submitting-mfa' | 'loading-qr' | 'showing-qr';

export interface NetworkState {
  statusTone: ConnectionTone;
  /** For display: failures and DISCONNECTING are shown as DISCONNECTED. */
  statusLabel: string;
  rawStatusLabel: TunnelStatus;
  /** The backend is restoring the open tunnel. */
  reconnecting: boolean;
  actionPending: boolean;
  lastError: string;
  connectionData: ConnectionDataRecord | null;
  connectProgress: ConnectProgress;
  powerButtonDisabled: boolean;

  /** The selected profile contains the e-mail, company and licence. */
  hasIdentity: boolean;
  /** The selected profile requires an MFA code. */
  hasMfa: boolean;
  connectAssistPhase: ConnectAssistPhase;
  isPreparingConnect: boolean;
  isAwaitingMfa: boolean;
  isSubmittingMfa: boolean;
  mfaError: string;
  connectQrOpen: boolean;
  connectQrLoading: boolean;
  connectQrImageUrl: string;
  connectQrError: string;

  // Both in the time of `Clock.elapsed`.
  /** Until then, notices about a wrong MFA code are hidden, because the user has aborted the attempt. */
  abortedMfaNotificationSuppressUntil: number;
  /** Until then, notices of success are hidden, because the user has ended the connection. */
  successNotificationSuppressUntil: number;
}
