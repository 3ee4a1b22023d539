/** The two dialogs of an update, for the settings page and the accounts page. */
import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { formatPercent } from '../numbers.ts';
import type { UpdateOffer } from './availableVersion.ts';
import { updateSpeedText } from './updateProgress.ts';
import './updates.css';

interface DialogPlace {
  place?: 'shell' | 'front';
  titleId: string;
  layerClassName?: string;
}

interface UpdateConfirmModalProps extends DialogPlace, UpdateOffer {
  busy?: boolean;
  onClose: () => void;
  onConfirm: () => void;
}

export function UpdateConfirmModal(props: UpdateConfirmModalProps) {
  const { remoteVersion, currentVersion, busy = false, onClose, onConfirm, ...dialog } = props;
  const { t } = useTranslation();
  return (
    <ModalDialog
      {...dialog}
      title={t('settings.appInfo.updateAvailableTitle')}
      closeLabel={t('settings.appInfo.closeUpdatePrompt')}
      busy={busy}
      onClose={onClose}
      actions={
        <>
          <ModalButton disabled={busy} onClick={onClose}>
            {t('common.cancel')}
          </ModalButton>
          <ModalButton variant="primary" busy={busy} onClick={onConfirm}>
            {busy ? t('settings.appInfo.starting') : t('settings.appInfo.update')}
          </ModalButton>
        </>
      }
    >
      <p className="settings-page__modal-copy">
        {currentVersion
          ? t('settings.appInfo.updateAvailableWithCurrent', { remoteVersion, currentVersion })
          : t('settings.appInfo.updateAvailable', { remoteVersion })}
      </p>
    </ModalDialog>
  );
}

interface UpdateDownloadModalProps extends DialogPlace {
  status: string;
  message: string;
  /** 0 to 100. */
  percent: number;
  speedText: string;
  cancelBusy: boolean;
  /** Left out if the update can no longer be cancelled. */
  onCancel?: () => void;
  onClose?: () => void;
}

export function UpdateDownloadModal(props: UpdateDownloadModalProps) {
  const { status, message, percent, speedText, cancelBusy, onCancel, onClose, ...dialog } = props;
  const { t } = useTranslation();
  const actions = (
    <>
      {onCancel && (
        <ModalButton busy={cancelBusy} onClick={onCancel}>
          {cancelBusy ? t('settings.appInfo.cancelling') : t('settings.appInfo.cancelUpdate')}
        </ModalButton>
      )}
      {onClose && <ModalButton onClick={onClose}>{t('common.close')}</ModalButton>}
    </>
  );
  return (
    <ModalDialog
      {...dialog}
      title={t('settings.appInfo.updatingClient')}
      className="settings-page__modal-card--download"
      actions={(onCancel || onClose) && actions}
    >
      <p className="settings-page__modal-copy">{message || t('settings.appInfo.downloadingMessage')}</p>
      <div
        className="settings-page__download-progress"
        role="progressbar"
        aria-valuenow={percent}
        aria-label={t('settings.appInfo.updatingClient')}
      >
        <span className="settings-page__download-progress-fill" style={{ width: `${percent}%` }} />
      </div>
      <p className="settings-page__download-meta">
        <span>{formatPercent(percent)}</span>
        <span>{speedText || updateSpeedText()}</span>
      </p>
      <p className="settings-page__download-status" role="status">
        {status}
      </p>
    </ModalDialog>
  );
}
