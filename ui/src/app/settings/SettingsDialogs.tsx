import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { UpdateConfirmModal, UpdateDownloadModal } from '../updates/UpdateDialogs.tsx';
import type { SettingsRuntime } from './settingsRuntime.ts';

/** The dialogs that the settings' runtime asks for. */
export function SettingsDialogs({ runtime }: { runtime: SettingsRuntime }) {
  const { appInfoSettings: update, advancedSettings } = runtime;
  return (
    <>
      {update.confirmUpdateOpen && (
        <UpdateConfirmModal
          titleId="settings-update-confirm-title"
          remoteVersion={update.remoteVersion}
          currentVersion={update.currentVersion}
          busy={update.updateActionBusy}
          onClose={runtime.closeUpdateConfirm}
          onConfirm={() => void runtime.startUpdateNow()}
        />
      )}
      {update.downloadOverlayOpen && (
        <UpdateDownloadModal
          titleId="settings-update-download-title"
          status={update.downloadStatus}
          message={update.downloadMessage}
          percent={update.downloadPercent}
          speedText={update.downloadSpeedText}
          cancelBusy={update.cancelBusy}
          onCancel={update.waitingRestart ? undefined : () => void runtime.cancelUpdateNow()}
          onClose={update.canCloseDownload ? runtime.closeUpdateDownloadOverlay : undefined}
        />
      )}
      {advancedSettings.showHttpConfirm && <HttpConfirmModal runtime={runtime} />}
    </>
  );
}

function HttpConfirmModal({ runtime }: { runtime: SettingsRuntime }) {
  const { t } = useTranslation();
  const { saving } = runtime.advancedSettings;
  return (
    <ModalDialog
      title={t('settings.httpConfirm.title')}
      closeLabel={t('settings.httpConfirm.closeLabel')}
      busy={saving}
      onClose={runtime.closeHttpConfirm}
      actions={
        <>
          <ModalButton disabled={saving} onClick={runtime.closeHttpConfirm}>
            {t('common.cancel')}
          </ModalButton>
          <ModalButton variant="primary" disabled={saving} onClick={() => void runtime.confirmHttpAdvancedServer()}>
            {saving ? t('common.saving') : t('settings.httpConfirm.confirm')}
          </ModalButton>
        </>
      }
    >
      <p className="settings-page__modal-copy">{withCode(t('settings.httpConfirm.body'))}</p>
    </ModalDialog>
  );
}

/** What stands between backticks is code. */
const withCode = (text: string) =>
  text.split('`').map((part, index) => (index % 2 === 1 ? <code key={part}>{part}</code> : part));
