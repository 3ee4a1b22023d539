import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { UpdateDownloadEvent } from '../../../../contract/index.ts';
import english from '../../../locales/en.json';
import { speakEnglish } from '../../testing/english.ts';
import { createFakeBridge, type FakeBridge, failed } from '../../testing/fakeBridge.ts';
import { createFakeClock, type FakeClock } from '../../testing/fakeClock.ts';
import { sliceOf } from '../slice.ts';
import { createStore, type Store } from '../store.ts';
import { createAccountsUpdate } from './accountsUpdate.ts';
import { availableUpdateVersion } from './availableVersion.ts';
import { type AppInfoSettings, createSettingsUpdate, INITIAL_APP_INFO, type SettingsUpdate } from './settingsUpdate.ts';
import { isNewerVersion } from './version.ts';

let fake: FakeBridge;
let clock: FakeClock;
const reloadPage = vi.fn();
const event = (fields: Partial<UpdateDownloadEvent>): UpdateDownloadEvent => ({ source: 'socket', ts: 0, ...fields });

beforeAll(speakEnglish);
beforeEach(() => {
  reloadPage.mockClear();
  clock = createFakeClock();
  fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  fake.host('get-app-version', () => '1.2');
  fake.backend('/check_update', { version: ' 1.10.0 ' });
  fake.backend('/start_update', { status: 'started' });
  fake.backend('/cancel_update', { canceled: true });
});

test.each([
  ['1.10', '1.9.9', true],
  ['1.2.0', '1.2', false],
  ['v2', '2.0.1', false],
  ['0.1', 'Unknown', true],
])('%s is newer than %s: %s', (version, than, newer) => {
  expect(isNewerVersion(version, than)).toBe(newer);
});

test('the background check runs at most once in ten minutes', async () => {
  expect(await availableUpdateVersion(1)).toBe('1.10.0');
  fake.backend('/check_update', { error: true });
  expect(await availableUpdateVersion(600_000)).toBe('1.10.0');
  expect(await availableUpdateVersion(600_001)).toBe('');
  expect(fake.calls.map(({ query }) => query)).toEqual([{ quick: '1' }, { quick: '1' }]);
});

function settingsUpdate(): SettingsUpdate['actions'] & {
  info: Store<{ app: AppInfoSettings }>;
  update: SettingsUpdate;
} {
  const info = createStore({ app: INITIAL_APP_INFO });
  const update = createSettingsUpdate(sliceOf(info, 'app'), clock, reloadPage);
  return { ...update.actions, info, update };
}

test.each([
  [{ version: '1.2.0' }, { updateActionLabel: 'Up to date', confirmUpdateOpen: false }],
  [{ error: 'offline' }, { updateActionError: "Couldn't reach the update server." }],
  [{ version: '' }, { updateActionError: 'Invalid version response from /check_update' }],
  [{ version: '2' }, { confirmUpdateOpen: true, remoteVersion: '2', currentVersion: '1.2' }],
])('a check answered with %j', async (reply, outcome) => {
  const { info, checkForUpdatesNow } = settingsUpdate();
  fake.backend('/check_update', reply);
  await checkForUpdatesNow();
  expect(info.getState().app).toMatchObject({ updateActionBusy: false, ...outcome });
  await clock.advance(4000);
  expect(info.getState().app.updateActionLabel).toBe('');
});

test.each([
  [{ status: 'error', message: 'The disk is full.' }, 'The disk is full.'],
  [{ status: 'HasUpdate: FALSE' }, english.settings.appInfo.startFailedMessage],
  [failed(500, 'Broken'), english.settings.appInfo.startFailedMessage],
])('an update fails if its start is answered with %j', async (reply, downloadMessage) => {
  const { info, startUpdateNow } = settingsUpdate();
  fake.backend('/start_update', reply);
  expect(await startUpdateNow()).toBe(false);
  expect(info.getState().app).toMatchObject({ downloadStatus: 'Update failed', downloadMessage, waitingRestart: true });
  await clock.advance(5000);
  expect(reloadPage).toHaveBeenCalledOnce();
});

test('the progress dialog also shows updates that were started elsewhere', async () => {
  const { info, update } = settingsUpdate();
  const after = (fields: Partial<UpdateDownloadEvent>) => {
    update.onUpdateEvent(event(fields));
    const { downloadOverlayOpen, downloadPercent, downloadSpeedText, downloadStatus, waitingRestart } =
      info.getState().app;
    return [downloadOverlayOpen, downloadPercent, downloadSpeedText, downloadStatus, waitingRestart];
  };
  const noSpeed = 'Speed: -- MB/s';
  expect(after({ event_type: 'cancelled' })[0]).toBe(false);
  expect(after({ event_type: 'download_progress', percent: 42.4, speed: 1.5 })).toEqual([
    true,
    42,
    'Speed: 1.50 MB/s',
    'Downloading...',
    false,
  ]);
  expect(after({ event_type: 'status', message: 'Preparing' })).toEqual([
    true,
    42,
    'Speed: 1.50 MB/s',
    'Installing...',
    false,
  ]);
  expect(after({ event_type: 'STATUS', message: 'READY TO EXTRACT' })).toEqual([
    true,
    100,
    noSpeed,
    'Installing...',
    true,
  ]);
  expect(after({ event_type: 'update', message: 'Restarting now' })[3]).toBe('Restarting...');
  expect(after({ event_type: 'error' })).toEqual([true, 100, noSpeed, 'Update failed', true]);
  await clock.advance(5000);
  expect(reloadPage).toHaveBeenCalledOnce();
});

test('the dialog of a download can be closed if cancelling fails', async () => {
  const { info, update, startUpdateNow, cancelUpdateNow, closeUpdateDownloadOverlay } = settingsUpdate();
  const app = () => info.getState().app;
  await startUpdateNow();
  fake.backend('/cancel_update', { cancelled: 'true', status: 'too-late' });
  expect(await cancelUpdateNow()).toBe(false);
  expect(app()).toMatchObject({ downloadStatus: 'Cancel request failed.', canCloseDownload: true, cancelBusy: false });

  closeUpdateDownloadOverlay();
  update.onUpdateEvent(event({ event_type: 'download_progress', percent: 50 }));
  expect(app()).toMatchObject({ downloadOverlayOpen: false, downloadPercent: 50 });
  // The installation restarts the client, so the dialog opens again.
  update.onUpdateEvent(event({ event_type: 'status', message: 'Installing' }));
  expect(app().downloadOverlayOpen).toBe(true);
});

test('the dialog can be closed after ten seconds without progress, and opens again when the user checks for updates', async () => {
  const { info, update, closeUpdateDownloadOverlay, checkForUpdatesNow } = settingsUpdate();
  const app = () => info.getState().app;
  const accounts = createAccountsUpdate(clock, reloadPage);
  await accounts.start();
  for (const { onUpdateEvent } of [accounts, update])
    onUpdateEvent(event({ event_type: 'status', message: 'Install' }));
  await clock.advance(9999);
  expect([app().canCloseDownload, accounts.getState().silent]).toEqual([false, false]);
  await clock.advance(1);
  expect([app().canCloseDownload, accounts.getState().silent]).toEqual([true, true]);

  closeUpdateDownloadOverlay();
  update.onUpdateEvent(event({ event_type: 'download_progress', percent: 42 }));
  expect(app().downloadOverlayOpen).toBe(false);
  await checkForUpdatesNow();
  expect(app()).toMatchObject({ downloadOverlayOpen: true, downloadPercent: 42, confirmUpdateOpen: false });
  update.onUpdateEvent(event({ event_type: 'cancelled' }));
  closeUpdateDownloadOverlay();
  await checkForUpdatesNow();
  expect(app()).toMatchObject({ downloadOverlayOpen: false, confirmUpdateOpen: true });
});

test('a download fails when the backend ends; an installation does not', async () => {
  const { info, update } = settingsUpdate();
  const accounts = createAccountsUpdate(clock, reloadPage);
  const shown = () => [info.getState().app.downloadStatus, accounts.getState().status];
  for (const [percent, status] of [
    [100, 'Installing...'],
    [42, 'Update failed'],
  ] as const) {
    await accounts.start();
    info.setState({ app: INITIAL_APP_INFO });
    for (const one of [accounts, update]) {
      one.onUpdateEvent(event({ event_type: 'download_progress', percent }));
      one.onBackendEnd();
    }
    expect(shown()).toEqual([status, status]);
  }
});

test('the page reloads after a cancelled download', async () => {
  const { info, startUpdateNow, cancelUpdateNow } = settingsUpdate();
  expect(await cancelUpdateNow()).toBe(false);
  await startUpdateNow();
  expect(await cancelUpdateNow()).toBe(true);
  expect(info.getState().app).toMatchObject({ waitingRestart: true, downloadStatus: 'Update cancelled. Reloading...' });
  await clock.advance(900);
  expect(reloadPage).toHaveBeenCalledOnce();
});

test('the accounts page shows only updates that it started', async () => {
  const update = createAccountsUpdate(clock, reloadPage);
  update.onUpdateEvent(event({ event_type: 'error' }));
  expect(update.getState().phase).toBe('');

  await update.start();
  update.onUpdateEvent(event({ event_type: 'download_progress', percent: '30', speed: 2 }));
  expect(update.getState()).toMatchObject({ phase: 'progress', percent: 30, speed: 'Speed: 2.00 MB/s' });
  fake.backend('/cancel_update', { status: 'too-late', message: 'It is being installed.' });
  await update.cancel();
  expect(update.getState()).toMatchObject({ message: 'It is being installed.', cancellable: false, cancelBusy: false });

  update.onUpdateEvent(event({ event_type: 'status', message: 'Update CANCELLED by the server' }));
  update.onUpdateEvent(event({ event_type: 'download_progress', percent: 40 }));
  expect(update.getState()).toMatchObject({ phase: 'cancelled', percent: 30 });
});

test('a failure on the accounts page does not reload it', async () => {
  const update = createAccountsUpdate(clock, reloadPage);
  fake.backend('/start_update', { status: 'error', message: 'The disk is full.' });
  await update.start();
  expect(update.getState()).toMatchObject({ phase: 'error', status: 'Update failed', message: 'The disk is full.' });
  await clock.advance(60_000);
  expect(reloadPage).not.toHaveBeenCalled();
});
