/** What a connect may need from the user: an MFA code, or a first scan of the QR code for MFA. */
import { OWN_TEXTS } from '../../../../contract/index.ts';
import { errorText } from '../requests.ts';
import type { ConnectionContext } from './connectionContext.ts';
import type { ConnectAssistPhase } from './networkRuntime.ts';
import { fetchProfileQrCode } from './profileRequests.ts';

export interface ConnectAssist {
  phase: ConnectAssistPhase;
  /** The profile that the prompt or the QR code is for. */
  context: ConnectionContext | null;
  mfaError: string;
  qrImageUrl: string;
  qrError: string;
}

export const IDLE_CONNECT_ASSIST: ConnectAssist = {
  phase: 'idle',
  context: null,
  mfaError: '',
  qrImageUrl: '',
  qrError: '',
};

/** Most failures with a code are caused by it, even if the backend does not say so. Other clear reasons are kept. */
export const mfaFailureText = (reason: string): string =>
  /auth|mfa|code|password|connection failed/i.test(reason) ? OWN_TEXTS['shell.network.mfa.wrongCode'] : reason;

/** The QR code, or the reason why it cannot be shown. */
export async function loadConnectQr({ connectionPayload }: ConnectionContext): Promise<ConnectAssist> {
  const shown: ConnectAssist = { ...IDLE_CONNECT_ASSIST, phase: 'showing-qr' };
  if (!connectionPayload) return { ...shown, qrError: OWN_TEXTS['shell.network.qr.unavailableForProfile'] };
  try {
    return { ...shown, qrImageUrl: (await fetchProfileQrCode(connectionPayload)) ?? '' };
  } catch (error) {
    return { ...shown, qrError: errorText(error) || OWN_TEXTS['shell.network.qr.loadFailed'] };
  }
}
