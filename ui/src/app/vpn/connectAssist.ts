/** What a connect may need of the user: an MFA code, or a first scan of the enrolment QR code. */
import { errorText } from '../requests.ts';
import type { ConnectionContext } from './connectionContext.ts';
import type { ConnectAssistPhase } from './networkRuntime.ts';
import { fetchProfileQrCode } from './profileRequests.ts';

export interface ConnectAssist {
  phase: ConnectAssistPhase;
  /** Whom the prompt or the picture belongs to. */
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

const WRONG_MFA_CODE = 'Wrong MFA code.';

/** The backend seldom says that it was the code; a reason that speaks of something else is the real one. */
export const mfaFailureText = (reason: string): string =>
  /auth|mfa|code|password|connection failed/i.test(reason) ? WRONG_MFA_CODE : reason;

/** The enrolment code, or why it cannot be shown. */
export async function loadConnectQr({ connectionPayload }: ConnectionContext): Promise<ConnectAssist> {
  const shown: ConnectAssist = { ...IDLE_CONNECT_ASSIST, phase: 'showing-qr' };
  if (!connectionPayload) return { ...shown, qrError: 'QR code is unavailable for this profile.' };
  try {
    return { ...shown, qrImageUrl: (await fetchProfileQrCode(connectionPayload)) ?? '' };
  } catch (error) {
    return { ...shown, qrError: errorText(error) || 'Failed to load QR code.' };
  }
}
