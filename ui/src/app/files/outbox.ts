/** The user's side of sending: what is chosen, who gets it, and the way out. */
import { t } from 'i18next';
import type { Clock } from '../clock.ts';
import { type ToastTone, toastStore } from '../kit/toast.ts';
import { plainText } from '../plainText.ts';
import { createStore, type Readable } from '../store.ts';
import type { NetworkRuntime } from '../vpn/networkRuntime.ts';
import type { StartupData } from '../vpn/startupData.ts';
import type { DirectTransfer } from './directTransfer.ts';
import { drivePeers, driveReceivers, resolveSenderUsername } from './driveUpload.ts';
import type { RecipientFeed, RecipientsState } from './recipientFeed.ts';
import { selfCommonname } from './recipients.ts';
import {
  findDirect,
  NOBODY,
  type Selection,
  selectDirect,
  selectUsers,
  stillListed,
  toggleGroup,
} from './selection.ts';
import { isUnderWay } from './sending.ts';
import { addTransferRecord } from './transferHistory.ts';
import { OfferRefused, openCompanyDrive, uploadFileToDrive, uploadFileViaQkd } from './transferRequests.ts';

export type SendMode = 'drive' | 'direct';
export interface DriveUploadSnapshot {
  fileName: string;
  fileSize: number;
  users: string[];
  groups: string[];
  isDone: boolean;
}

/** What the user is about to send, and what became of the last one. */
export interface ComposeState extends Selection {
  sendMode: SendMode;
  selectedFile: File | null;
  /** A file is being handed over. */
  uploading: boolean;
  uploadStatus: string;
  /** Under way, or just done. */
  driveUpload: DriveUploadSnapshot | null;
  companyDrivePending: boolean;
}

/** What the files page can do. */
export interface FilesActions {
  setSendMode(mode: SendMode): void;
  setSelectedFile(file: File | null): void;
  toggleUserSelection(name: string): void;
  toggleGroupSelection(name: string): void;
  setDriveUsersSelected(names: string[], selected: boolean): void;
  selectDirectRecipient(commonname: string): void;
  /** Never rejects: the outcome shows in the state. */
  submit(): Promise<void>;
  dismissDriveUpload(): void;
  launchCompanyDrive(): Promise<void>;
}

interface Outbox {
  compose: Readable<ComposeState>;
  actions: FilesActions;
  showStatus(text: string, tone?: ToastTone): void;
  /** The user has come to the page. */
  arrive(): void;
  /** Lets go of those who are not listed any more. */
  dropThoseWhoLeft(): void;
}

interface Surroundings {
  clock: Clock;
  startup: Readable<StartupData>;
  shownPage: Readable<string>;
  network: NetworkRuntime;
  recipients: RecipientFeed;
  isConnected: Readable<boolean>;
  direct: DirectTransfer;
  historyAccountKey: Readable<string>;
}

const EMPTY: ComposeState = {
  ...NOBODY,
  sendMode: 'drive',
  selectedFile: null,
  uploading: false,
  uploadStatus: '',
  driveUpload: null,
  companyDrivePending: false,
};

/** The file would not fit on the company drive. */
export const isTooLarge = ({ sendMode, selectedFile }: ComposeState, { driveDetails }: RecipientsState): boolean =>
  sendMode === 'drive' && (selectedFile?.size ?? 0) > (driveDetails?.availableBytes ?? Number.POSITIVE_INFINITY);

export const canSubmit = (compose: ComposeState, recipients: RecipientsState): boolean =>
  compose.selectedFile !== null &&
  compose.selectedUsers.size + compose.selectedGroups.size > 0 &&
  !compose.uploading &&
  !isTooLarge(compose, recipients);

export function createOutbox(surroundings: Surroundings): Outbox {
  const { clock, startup, shownPage, network, recipients, isConnected, direct, historyAccountKey } = surroundings;
  const compose = createStore(EMPTY);
  const change = (changes: Partial<ComposeState>) => compose.setState({ ...compose.getState(), ...changes });
  /** What becomes of a file while its page is closed would otherwise pass without a word. */
  const showStatus = (uploadStatus: string, tone: ToastTone = 'info') => {
    change({ uploadStatus });
    if (shownPage.getState() !== 'files') toastStore.show(uploadStatus, { tone });
  };

  function select(next: (selection: Selection, listed: RecipientsState) => Selection) {
    change(next(compose.getState(), recipients.getState()));
  }

  function setSendMode(sendMode: SendMode) {
    if (sendMode !== compose.getState().sendMode) change({ ...NOBODY, sendMode });
  }

  /** Whoever comes to the page begins anew, but finds what is still under way. */
  function arrive() {
    const { driveUpload } = compose.getState();
    direct.tell({ type: 'dismissed' });
    change({
      ...NOBODY,
      sendMode: isUnderWay(direct.getState()) ? 'direct' : 'drive',
      selectedFile: null,
      uploadStatus: '',
      driveUpload: driveUpload?.isDone ? null : driveUpload,
    });
  }

  function dropThoseWhoLeft() {
    const state = compose.getState();
    const { directUsers, driveUsers, groups } = recipients.getState();
    const names = new Set(driveUsers.map(({ name }) => name));
    const isListed = (key: string) =>
      state.sendMode === 'drive' ? names.has(key) : findDirect(directUsers, key)?.isDirectOnline === true;
    const selection = stillListed(state, isListed, groups);
    if (selection !== state) change(selection);
  }

  // ---- Sending ----

  async function submit() {
    const state = compose.getState();
    const { selectedFile: file, sendMode } = state;
    if (!file || !isConnected.getState() || !canSubmit(state, recipients.getState())) return;
    change({ uploading: true });
    const isSent = await (sendMode === 'drive' ? upload(file, state) : offer(file, state));
    // The user may have chosen another one meanwhile.
    const isChosen = compose.getState().selectedFile === file;
    change({ uploading: false, ...(isSent && isChosen && { ...NOBODY, selectedFile: null }) });
    if (isSent) void recipients.refresh();
  }

  async function upload(file: File, selection: Selection): Promise<boolean> {
    const { name: fileName, size: fileSize } = file;
    const { activeUsers } = recipients.getState();
    const { bootstrap } = startup.getState();
    const accountKey = historyAccountKey.getState();
    const groups = [...selection.selectedGroups];
    const snapshot = { fileName, fileSize, users: [...selection.selectedUsers], groups };
    change({ driveUpload: { ...snapshot, isDone: false }, uploadStatus: t('files.submit.sending') });

    const message = await uploadFileToDrive(file, {
      senderUsername: resolveSenderUsername(bootstrap),
      senderIp: plainText(network.getState().connectionData?.['Local IP']),
      receivers: driveReceivers(selection, activeUsers, bootstrap),
      groups,
    }).catch(() => null);
    const isSent = message !== null;
    addTransferRecord(accountKey, {
      kind: 'drive',
      outcome: isSent ? 'success' : 'failed',
      fileName,
      fileSize,
      peers: drivePeers(selection, activeUsers),
      at: clock.now(),
      detail: isSent ? '' : t('files.failure.upload'),
    });
    change({ driveUpload: isSent ? { ...snapshot, isDone: true } : null });
    if (isSent) showStatus(message || t('files.notice.uploaded'), 'success');
    else showStatus(t('files.notice.failed'), 'error');
    return isSent;
  }

  async function offer(file: File, { selectedUsers }: Selection): Promise<boolean> {
    const [id = ''] = selectedUsers;
    const recipient = findDirect(recipients.getState().directUsers, id);
    if (!recipient) return false;
    const offered = {
      recipientCommonname: recipient.commonname,
      recipientName: recipient.displayName || recipient.name,
      fileName: file.name,
      fileSize: file.size,
      accountKey: historyAccountKey.getState(),
    };
    change({ uploadStatus: t('files.notice.sendingDirectly') });
    direct.tell({ type: 'offering' });
    try {
      await uploadFileViaQkd(file, {
        sender: selfCommonname(startup.getState().bootstrap),
        receiver: recipient.commonname,
        destinationIp: recipient.localIp,
      });
      direct.tell({ type: 'offered', offer: offered, at: clock.now() });
      return true;
    } catch (error) {
      const reason = error instanceof OfferRefused ? error.message : '';
      direct.tell({ type: 'notOffered', offer: offered, reason });
      return false;
    }
  }

  async function launchCompanyDrive() {
    if (!isConnected.getState() || compose.getState().companyDrivePending) return;
    change({ companyDrivePending: true, uploadStatus: '' });
    const isOpen = await openCompanyDrive().then(
      () => true,
      () => false,
    );
    change({ companyDrivePending: false, ...(!isOpen && { uploadStatus: t('files.notice.failed') }) });
  }

  return {
    compose,
    showStatus,
    arrive,
    dropThoseWhoLeft,
    actions: {
      setSendMode,
      setSelectedFile: (selectedFile) => change({ selectedFile, uploadStatus: '' }),
      toggleUserSelection: (name) =>
        select((chosen, { driveUsers }) => selectUsers(chosen, driveUsers, [name], !chosen.selectedUsers.has(name))),
      toggleGroupSelection: (name) => select((chosen, { driveUsers }) => toggleGroup(chosen, driveUsers, name)),
      setDriveUsersSelected: (names, selected) =>
        select((chosen, { driveUsers }) => selectUsers(chosen, driveUsers, names, selected)),
      selectDirectRecipient: (name) => select((chosen, { directUsers }) => selectDirect(chosen, directUsers, name)),
      submit,
      dismissDriveUpload: () => change({ driveUpload: null }),
      launchCompanyDrive,
    },
  };
}
