/** What the pages see of the VPN connection. */
import type { ConnectionTone } from '../../../../contract/index.ts';
import type { Readable } from '../store.ts';
import type { TunnelStatus } from './connectionStatus.ts';
import type { AppVariables, BootstrapSelection } from './startupSelection.ts';
import type { ConnectionDataRecord } from './vpnRequests.ts';

export type ConnectStage = 'requested' | 'gateway' | 'authenticating' | 'tunnel' | 'connected';

/** How far a connect has come. */
export interface ConnectProgress {
  /** A connect is followed, or its failure still shown. */
  active: boolean;
  /** On its way off the screen. */
  leaving: boolean;
  stage: ConnectStage | '';
  /** 1, then one more for each retry. */
  attempt: number;
  maxAttempts: number;
  /** Raised to give the stage its full time again. */
  rearm: number;
  /** The last failure's text. */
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

/** Bytes a second at one moment. */
export interface TrafficSample {
  at: number;
  down: number;
  up: number;
}

/** What changes every second while connected. */
export interface LiveConnection {
  sessionSeconds: number;
  liveTraffic: LiveTraffic;
  /** The last hour, oldest first. */
  trafficSamples: readonly TrafficSample[];
}

export type ConnectAssistPhase =
  'idle' | 'preparing-refresh' | 'awaiting-mfa' | 'submitting-mfa' | 'loading-qr' | 'showing-qr';

/** How the connection is. */
export interface NetworkState {
  statusTone: ConnectionTone;
  /** For display: failures and the way down read as DISCONNECTED. */
  statusLabel: string;
  rawStatusLabel: TunnelStatus;
  /** The tunnel is up, and the backend is re-establishing it. */
  reconnecting: boolean;
  actionPending: boolean;
  lastError: string;
  connectionData: ConnectionDataRecord | null;
  connectProgress: ConnectProgress;
  powerButtonDisabled: boolean;

  /** The selected profile says who connects. */
  hasIdentity: boolean;
  /** It takes a six-digit code to connect. */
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

  /** Until then, notices about a wrong MFA code are about an attempt that the user gave up. */
  abortedMfaNotificationSuppressUntil: number;
  /** Until then, notices of success are about a connection that the user just ended. */
  successNotificationSuppressUntil: number;
}

/** The main window's one VPN connection. */
export interface NetworkRuntime extends Readable<NetworkState> {
  /** A store of its own, so that only what shows it is drawn every second. */
  readonly live: Readable<LiveConnection>;

  /** Connects, aborts a connect, or disconnects. Never rejects: the outcome shows in the state. */
  toggleConnection(): Promise<void>;
  submitMfa(code: string): Promise<void>;
  clearMfaError(): void;
  clearConnectAssist(): void;
  dismissConnectQr(): void;
  refreshConnectionData(): Promise<void>;
}

/** The start-up data as far as the runtime reads it. */
export interface RuntimeStartup {
  /** Only "ready" counts as loaded. */
  status: string;
  bootstrap: BootstrapSelection;
  appVariables: AppVariables | null;
}
