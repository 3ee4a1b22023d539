import { type ReactNode, useState } from 'react';
import { shownError } from '../../shownError.ts';
import type { IconComponent } from '../icons.ts';
import { ModalAbout } from './ModalAbout.tsx';
import { ModalButton, ModalDialog } from './ModalDialog.tsx';

interface ConfirmDialogProps {
  title: string;
  /** Shown before the text. */
  about?: { icon: IconComponent; kicker: string };
  titleId?: string;
  copy: ReactNode;
  closeLabel: string;
  cancelLabel: string;
  confirmLabel: string;
  busyLabel: string;
  danger?: boolean;
  ignoresEscape?: boolean;
  /** Shown for an error without a message. */
  failure: string;
  onClose: () => void;
  /** If it rejects, the dialog shows the error, and the user can try again. */
  onConfirm: () => Promise<void>;
}

/** Asks before an action, and stays open while the action is running. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, about, copy, closeLabel, cancelLabel, confirmLabel, busyLabel, danger, failure, onClose, onConfirm } =
    props;
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const confirm = async () => {
    setBusy(true);
    setError('');
    try {
      await onConfirm();
    } catch (thrown) {
      setError(shownError(thrown, failure));
    }
    setBusy(false);
  };
  return (
    <ModalDialog
      place="anywhere"
      title={title}
      titleId={props.titleId}
      closeLabel={closeLabel}
      ignoresEscape={props.ignoresEscape}
      busy={busy}
      onClose={onClose}
      actions={
        <>
          <ModalButton disabled={busy} onClick={onClose}>
            {cancelLabel}
          </ModalButton>
          <ModalButton variant={danger ? 'danger' : 'primary'} busy={busy} onClick={confirm}>
            {busy ? busyLabel : confirmLabel}
          </ModalButton>
        </>
      }
    >
      {about ? (
        <ModalAbout {...about} tone={danger ? 'red' : undefined}>
          {copy}
        </ModalAbout>
      ) : (
        <p className="settings-page__modal-copy">{copy}</p>
      )}
      {error && (
        <p className="settings-page__modal-copy q-tone--red q-tinted" role="alert">
          {error}
        </p>
      )}
    </ModalDialog>
  );
}
