import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import '../kit/dialog/qrDialog.css';
import { shownError } from '../shownError.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { type EnrolmentQrState, QR_ERROR, type QrDeletion } from './enrolmentQr.ts';

/** The code that enrols an authenticator app for an account. */
export default function TotpQrModal() {
  const state = useStore(useRoot().enrolmentQr);
  // The key resets the dialog when the account or the picture changes.
  return state.imageUrl && <OpenTotpQrModal key={`${state.account?.id} ${state.imageUrl}`} {...state} />;
}

function OpenTotpQrModal({ imageUrl, account }: EnrolmentQrState) {
  const { t } = useTranslation();
  const { enrolmentQr } = useRoot();
  const [step, setStep] = useState<'shown' | 'confirming' | 'deleting'>('shown');
  const [error, setError] = useState('');
  const isDeleting = step === 'deleting';
  const failure = imageUrl.startsWith(QR_ERROR) ? imageUrl.slice(QR_ERROR.length) : '';

  const remove = async () => {
    if (!account) return;
    setStep('deleting');
    setError('');
    const result = await enrolmentQr
      .handleDeleteQr(account)
      .catch((thrown): QrDeletion => ({ ok: false, error: shownError(thrown) }));
    if (result.ok) return;
    setError(result.error || t('accountGate.totpQr.deleteFailed'));
    setStep('confirming');
  };
  const actions = () => {
    if (!account || failure) return null;
    if (step === 'shown') {
      return <ModalButton onClick={() => setStep('confirming')}>{t('accountGate.totpQr.delete')}</ModalButton>;
    }
    return (
      <>
        <ModalButton disabled={isDeleting} onClick={() => setStep('shown')}>
          {t('common.cancel')}
        </ModalButton>
        <ModalButton variant="danger" disabled={isDeleting} onClick={remove}>
          {t(isDeleting ? 'accountGate.totpQr.deleting' : 'accountGate.totpQr.deleteConfirmAction')}
        </ModalButton>
      </>
    );
  };
  return (
    <ModalDialog
      place="anywhere"
      opensByItself={!account}
      // It may open while the user is typing elsewhere.
      ignoresEscape
      className="network-mfa-modal"
      title={t('accountGate.totpQr.title')}
      closeLabel={t('accountGate.totpQr.close')}
      onClose={enrolmentQr.handleCloseQr}
      actions={actions()}
    >
      <div className="qr-dialog__frame">
        {failure ? (
          <p className="qr-dialog__error">{failure}</p>
        ) : (
          <img className="qr-dialog__image" src={imageUrl} alt={t('accountGate.totpQr.imageAlt')} />
        )}
      </div>
      {!failure && (
        <p className="settings-page__modal-copy">
          {t(step === 'shown' ? 'accountGate.totpQr.hint' : 'accountGate.totpQr.deleteConfirm')}
        </p>
      )}
      {error && (
        <p className="qr-dialog__error" role="alert">
          {error}
        </p>
      )}
    </ModalDialog>
  );
}
