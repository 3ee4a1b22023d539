/** The QR code that enrols an authenticator app for an account. */
import { t } from 'i18next';
import type { AccountQrRequest, TotpQrEvent } from '../../../../contract/index.ts';
import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';
import type { AccountRecord } from './accounts.ts';

export interface EnrolmentQrState {
  /** The URL of the picture, or `QR_ERROR` followed by the error. Empty if nothing is shown. */
  imageUrl: string;
  /** The account that the code is for; null if the backend sent the code by itself. */
  account: AccountRecord | null;
}
export type QrDeletion = { ok: true } | { ok: false; error: string };

export interface EnrolmentQr extends Readable<EnrolmentQrState> {
  handleShowQr(account: AccountRecord): Promise<void>;
  handleCloseQr(): void;
  /** Rejects if the host fails. */
  handleDeleteQr(account: AccountRecord | null): Promise<QrDeletion>;
  onPushed(event: TotpQrEvent): void;
}

export const QR_ERROR = '__error__:';
const CLOSED: EnrolmentQrState = { imageUrl: '', account: null };

const qrRequest = ({ companyName, email, deviceId }: AccountRecord): AccountQrRequest => ({
  companyName,
  email,
  deviceId,
});

/** Throws if the text is not base64. */
function pngAddress(b64: string): string {
  atob(b64);
  return `data:image/png;base64,${b64}`;
}

export function createEnrolmentQr(reloadAccounts: () => void): EnrolmentQr {
  const store = createStore(CLOSED);

  async function readImage(account: AccountRecord): Promise<string> {
    const read = globalThis.desktopBridge?.getTotpQrImage;
    if (!read) {
      console.error('The page bridge lacks getTotpQrImage.');
      return `${QR_ERROR}App restart required`;
    }
    try {
      const reply = await read(qrRequest(account));
      if (reply.ok && reply.b64) return pngAddress(reply.b64);
      return `${QR_ERROR}${(!reply.ok && reply.error) || 'QR code not found'}`;
    } catch (error) {
      return `${QR_ERROR}${shownError(error, 'Unexpected error')}`;
    }
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    async handleShowQr(account) {
      store.setState({ imageUrl: '', account });
      const imageUrl = await readImage(account);
      if (store.getState().account === account) store.setState({ imageUrl, account });
    },
    handleCloseQr: () => store.setState(CLOSED),
    async handleDeleteQr(account) {
      if (!account) return { ok: false, error: 'No account selected.' };
      const remove = globalThis.desktopBridge?.deleteTotpQrImage;
      if (!remove) return { ok: false, error: 'App restart required.' };
      const reply = await remove(qrRequest(account));
      if (!reply.ok) return { ok: false, error: reply.error || t('accountGate.totpQr.deleteFailed') };
      store.setState(CLOSED);
      reloadAccounts();
      return { ok: true };
    },
    onPushed({ b64 }) {
      if (typeof b64 !== 'string' || !b64) return;
      reloadAccounts();
      try {
        store.setState({ imageUrl: pngAddress(b64), account: null });
      } catch {
        // The text is not a picture.
      }
    },
  };
}
