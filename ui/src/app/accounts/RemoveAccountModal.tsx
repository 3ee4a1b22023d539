import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '../kit/dialog/ConfirmDialog.tsx';
import type { AccountRecord } from './accounts.ts';

interface RemoveAccountModalProps {
  account: AccountRecord;
  onClose: () => void;
  /** Rejects with an error that can be shown to the user. */
  onRemove: () => Promise<void>;
}

export function RemoveAccountModal({ account, onClose, onRemove }: RemoveAccountModalProps) {
  const { t } = useTranslation();
  return (
    <ConfirmDialog
      danger
      title={t('accountGate.removeModal.title')}
      copy={t('accountGate.removeModal.confirm', { company: account.companyName, email: account.email })}
      closeLabel={t('accountGate.removeModal.closeLabel')}
      cancelLabel={t('common.cancel')}
      confirmLabel={t('accountGate.removeModal.remove')}
      busyLabel={t('accountGate.removeModal.removing')}
      failure={t('accountGate.errors.removeFailed')}
      onClose={onClose}
      onConfirm={onRemove}
    />
  );
}
