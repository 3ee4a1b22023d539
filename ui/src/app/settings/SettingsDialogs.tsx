import { useTranslation } from 'react-i18next';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import { useStore } from '../store.ts';
import { UpdateConfirmModal, UpdateDownloadModal } from '../updates/UpdateDialogs.tsx';
import { useRoot } from '../useRoot.ts';

/** The dialogs that the actions of the settings open. */
export function SettingsDialogs() {
  const { settings } = useRoot();
  const { appInfoSettings: update, advancedSettings } = useStore(settings);
  return (
    <>
      {update.confirmUpdateOpen && (
        <UpdateConfirmModal
          titleId="settings-update-confirm-title"
          remoteVersion={update.remoteVersion}
          currentVersion={update.currentVersion}
          busy={update.updateActionBusy}
          onClose={settings.closeUpdateConfirm}
          onConfirm={() => void settings.startUpdateNow()}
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
          onCancel={update.waitingRestart ? undefined : () => void settings.cancelUpdateNow()}
          onClose={update.canCloseDownload ? settings.closeUpdateDownloadOverlay : undefined}
        />
      )}
      {advancedSettings.showHttpConfirm && <HttpConfirmModal />}
    </>
  );
}

function HttpConfirmModal() {
  const { t } = useTranslation();
  const { settings } = useRoot();
  const saving = useStore(settings, ({ advancedSettings }) => advancedSettings.saving);
  return (
    <ModalDialog
      title={t('settings.httpConfirm.title')}
      closeLabel={t('settings.httpConfirm.closeLabel')}
      busy={saving}
      onClose={settings.closeHttpConfirm}
      actions={
        <>
          <ModalButton disabled={saving} onClick={settings.closeHttpConfirm}>
            {t('common.cancel')}
          </ModalButton>
          <ModalButton variant="primary" disabled={saving} onClick={() => void settings.confirmHttpAdvancedServer()}>
            {saving ? t('common.saving') : t('settings.httpConfirm.confirm')}
          </ModalButton>
        </>
      }
    >
      <p className="settings-page__modal-copy">{withCode(t('settings.httpConfirm.body'))}</p>
    </ModalDialog>
  );
}

/** Formats the text between backticks as code. */
const withCode = (text: string) =>
  text.split('`').map((part, index) =>
    index % 2 === 1 ? (
      <code key={part} dir="ltr">
        {part}
      </code>
    ) : (
      part
    ),
  );
