import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '../kit/dialog/ConfirmDialog.tsx';
import { HistoryIcon } from '../kit/icons.ts';

interface ClearHistoryModalProps {
  onClose: () => void;
  onConfirm: () => void;
}

export function ClearHistoryModal({ onClose, onConfirm }: ClearHistoryModalProps) {
  const { t } = useTranslation();
  const clear = t('files.history.clear');
  return (
    <ConfirmDialog
      danger
      ignoresEscape
      title={t('files.history.clearTitle')}
      about={{ icon: HistoryIcon, kicker: t('files.history.title') }}
      titleId="files-clear-history-title"
      copy={t('files.history.clearMessage')}
      closeLabel={t('files.history.keep')}
      cancelLabel={t('common.cancel')}
      confirmLabel={clear}
      busyLabel={clear}
      failure={t('files.notice.failed')}
      onClose={onClose}
      onConfirm={async () => {
        onConfirm();
        onClose();
      }}
    />
  );
}
