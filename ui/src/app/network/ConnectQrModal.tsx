import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { shownError } from '../shownError.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import '../kit/dialog/qrDialog.css';

/** Shows the QR code that the user has to scan before a profile connects for the first time. */
export function ConnectQrModal() {
  const { t } = useTranslation();
  const { network } = useRoot();
  const { connectQrLoading, connectQrImageUrl, connectQrError } = useStore(network);
  const body = () => {
    if (connectQrLoading) return <p>{t('shell.network.qr.loading')}</p>;
    if (connectQrError) return <p className="qr-dialog__error">{shownError(connectQrError)}</p>;
    if (!connectQrImageUrl) return <p>{t('shell.network.qr.unavailable')}</p>;
    return <img className="qr-dialog__image" src={connectQrImageUrl} alt={t('shell.network.qr.imageAlt')} />;
  };
  return (
    <ModalDialog
      className="network-mfa-modal"
      title={t('shell.network.qr.title')}
      closeLabel={t('shell.network.qr.close')}
      onClose={network.dismissConnectQr}
      actions={
        <ModalButton variant="primary" onClick={network.dismissConnectQr}>
          {t('shell.network.qr.continue')}
        </ModalButton>
      }
    >
      <div className="qr-dialog__frame">{body()}</div>
      <p className="settings-page__modal-copy">{t('shell.network.qr.hint')}</p>
    </ModalDialog>
  );
}
