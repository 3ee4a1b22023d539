import { useTranslation } from 'react-i18next';
import { ConfirmDialog } from '../../kit/dialog/ConfirmDialog.tsx';
import type { EntryStore } from './entryStore.ts';

interface DeleteAllDialogProps {
  store: EntryStore;
  title: string;
  question: string;
  deleteLabel: string;
  onClose: () => void;
}

export function DeleteAllDialog({ store, title, question, deleteLabel, onClose }: DeleteAllDialogProps) {
  const { t } = useTranslation();
  return (
    <ConfirmDialog
      title={title}
      copy={question}
      closeLabel={t('common.close')}
      cancelLabel={t('common.cancel')}
      confirmLabel={deleteLabel}
      busyLabel={deleteLabel}
      danger
      failure={t('widgets.errors.clearFailed')}
      onClose={onClose}
      onConfirm={async () => {
        if (!(await store.clear())) throw new Error();
        onClose();
      }}
    />
  );
}
