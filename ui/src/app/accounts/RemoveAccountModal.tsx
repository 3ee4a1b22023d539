import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { errorText } from '../requests.ts';
import type { AccountRecord } from './accounts.ts';

interface RemoveAccountModalProps {
  account: AccountRecord;
  onClose: () => void;
  /** Rejects with words fit to show. */
  onRemove: () => Promise<void>;
}

export function RemoveAccountModal({ account, onClose, onRemove }: RemoveAccountModalProps) {
  const { t } = useTranslation();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  const remove = async () => {
    setBusy(true);
    setError('');
    try {
      await onRemove();
    } catch (failure) {
      setError(errorText(failure) || t('accountGate.errors.removeFailed'));
      setBusy(false);
    }
  };
  return (
    <ModalDialog
      place="anywhere"
      title={t('accountGate.removeModal.title')}
      closeLabel={t('accountGate.removeModal.closeLabel')}
      busy={busy}
      onClose={onClose}
      actions={
        <>
          <ModalButton disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </ModalButton>
          <ModalButton variant="danger" disabled={busy} onClick={remove}>
            {t(busy ? 'accountGate.removeModal.removing' : 'accountGate.removeModal.remove')}
          </ModalButton>
        </>
      }
    >
      <p className="settings-page__modal-copy">
        {t('accountGate.removeModal.confirm', { company: account.companyName, email: account.email })}
      </p>
      {error && (
        <p className="accounts-error" role="alert">
          {error}
        </p>
      )}
    </ModalDialog>
  );
}
