import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { systemClock } from '../clock.ts';
import { endAll, useStore } from '../store.ts';
import { createAccountsUpdate } from './accountsUpdate.ts';
import { findUpdateOffer, type UpdateOffer } from './availableVersion.ts';
import { UpdateConfirmModal, UpdateDownloadModal } from './UpdateDialogs.tsx';

/** The update button of the accounts page, which is shown if there is a new version. */
export function AccountsUpdateButton() {
  const { t } = useTranslation();
  const [offer, setOffer] = useState<UpdateOffer | null>(null);
  const [update] = useState(() => createAccountsUpdate(systemClock, () => window.location.reload()));
  const { phase, percent, status, message, speed, cancelBusy, cancellable, silent } = useStore(update);

  useEffect(() => void findUpdateOffer().then(setOffer), []);
  useEffect(() => {
    const on = globalThis.desktopBridge?.on;
    return endAll([on?.('update-download-event', update.onUpdateEvent), on?.('backend-crashed', update.onBackendEnd)]);
  }, [update]);

  if (!offer) return null;
  const dialog = { place: 'front', layerClassName: 'account-gate__update-overlay' } as const;
  return (
    <>
      <button
        type="button"
        className="accounts-update"
        title={t('settings.appInfo.updateAvailableTitle')}
        onClick={update.offer}
      >
        {t('settings.appInfo.update')}
        <span className="accounts-update__dot" aria-hidden="true" />
      </button>
      {phase === 'confirm' && (
        <UpdateConfirmModal
          {...dialog}
          {...offer}
          titleId="account-gate-update-title"
          onClose={update.close}
          onConfirm={() => void update.start()}
        />
      )}
      {phase !== '' && phase !== 'confirm' && (
        <UpdateDownloadModal
          {...dialog}
          titleId="account-gate-update-progress-title"
          status={status}
          message={message}
          percent={percent}
          speedText={speed}
          cancelBusy={cancelBusy}
          onCancel={phase === 'progress' && cancellable ? update.cancel : undefined}
          onClose={phase === 'progress' && !silent ? undefined : update.close}
        />
      )}
    </>
  );
}
