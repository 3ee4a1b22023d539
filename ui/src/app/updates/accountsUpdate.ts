/** An update that is started on the accounts page. Unlike on the settings page, a failure does not reload the page. */
import { t } from 'i18next';
import type { UpdateDownloadEvent } from '../../../../contract/index.ts';
import type { Clock } from '../clock.ts';
import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';
import { mentions, readUpdateEvent, UPDATE_SILENCE_MS, updateSpeedText } from './updateProgress.ts';
import { cancelUpdate, isCancelConfirmed, isStartRefused, startUpdate } from './updateRequests.ts';

interface AccountsUpdateState {
  /** What the open dialog shows; empty if no dialog is open. */
  phase: '' | 'confirm' | 'progress' | 'error' | 'cancelled';
  percent: number;
  status: string;
  message: string;
  speed: string;
  cancelBusy: boolean;
  cancellable: boolean;
  /** The backend has not reported progress for a while. */
  silent: boolean;
}

interface AccountsUpdate extends Readable<AccountsUpdateState> {
  offer(): void;
  close(): void;
  start(): Promise<void>;
  cancel(): Promise<void>;
  onUpdateEvent(event: UpdateDownloadEvent): void;
  /** A download fails when the backend ends. An installation does not: it ends the backend itself. */
  onBackendEnd(): void;
}

const RELOAD_AFTER_CANCEL_MS = 900;

export function createAccountsUpdate(clock: Clock, reloadPage: () => void): AccountsUpdate {
  const store = createStore<AccountsUpdateState>({
    phase: '',
    percent: 0,
    status: '',
    message: '',
    speed: '',
    cancelBusy: false,
    cancellable: true,
    silent: false,
  });
  const change = (changes: Partial<AccountsUpdateState>) => store.setState({ ...store.getState(), ...changes });
  const isActive = () => store.getState().phase === 'progress';
  let stopSilenceTimer = () => {};
  const restartSilenceTimer = () => {
    stopSilenceTimer();
    change({ silent: false });
    stopSilenceTimer = clock.after(UPDATE_SILENCE_MS, () => change({ silent: true }));
  };

  const fail = (message: string) =>
    change({ phase: 'error', status: t('settings.appInfo.updateFailed'), message, cancellable: false });
  const endCancelled = () =>
    change({ phase: 'cancelled', status: t('settings.appInfo.cancelledReloading'), cancellable: false });

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    offer: () => change({ phase: 'confirm' }),
    close: () => change({ phase: '' }),
    async start() {
      change({
        phase: 'progress',
        percent: 0,
        status: t('settings.appInfo.startingDownload'),
        message: t('settings.appInfo.downloadingMessage'),
        speed: updateSpeedText(),
        cancelBusy: false,
        cancellable: true,
      });
      restartSilenceTimer();
      try {
        const reply = await startUpdate();
        if (isStartRefused(reply)) throw new Error(String(reply.message || t('settings.errors.updateServiceRejected')));
        if (isActive()) change({ status: t('settings.appInfo.statusDownloading') });
      } catch (error) {
        fail(shownError(error, t('settings.appInfo.startFailedMessage')));
      }
    },
    async cancel() {
      const { cancelBusy, cancellable } = store.getState();
      if (!isActive() || cancelBusy || !cancellable) return;
      change({ cancelBusy: true, status: t('settings.appInfo.requestingCancel') });
      try {
        const reply = await cancelUpdate();
        if (!isCancelConfirmed(reply)) {
          if (reply.status === 'too-late') change({ cancellable: false });
          throw new Error(String(reply.message || t('settings.errors.cancelNotConfirmed')));
        }
        endCancelled();
        clock.after(RELOAD_AFTER_CANCEL_MS, reloadPage);
      } catch (error) {
        change({
          status: t('settings.appInfo.cancelRequestFailed'),
          message: shownError(error, t('settings.appInfo.cancelFailedMessage')),
        });
      } finally {
        change({ cancelBusy: false });
      }
    },
    onUpdateEvent(event) {
      const step = isActive() && readUpdateEvent(event);
      if (!step) return;
      restartSilenceTimer();
      const { type, message, speedText } = step;
      if (type === 'download_progress') {
        const percent = step.percent ?? store.getState().percent;
        const isDone = percent === 100;
        const status = isDone ? t('settings.appInfo.statusInstalling') : t('settings.appInfo.statusDownloading');
        change({ percent, status, speed: speedText, ...(isDone && { cancellable: false }) });
      }
      if (type === 'error') fail(message || t('settings.appInfo.genericDownloadError'));
      if (type === 'cancelled') endCancelled();
      if (type === 'status' || type === 'update') {
        if (mentions(message, 'cancel')) return endCancelled();
        const status = accountsUpdateStatusLabel(message);
        change({ status, ...(status !== t('settings.appInfo.statusDownloading') && { cancellable: false }) });
      }
    },
    onBackendEnd() {
      if (isActive() && store.getState().cancellable) fail(t('settings.appInfo.genericDownloadError'));
    },
  };
}

/** The status that is shown for a message of the backend. */
function accountsUpdateStatusLabel(message: string): string {
  if (mentions(message, 'restart')) return t('settings.appInfo.statusRestarting');
  if (mentions(message, 'install', 'extract')) return t('settings.appInfo.statusInstalling');
  return t('settings.appInfo.statusDownloading');
}
