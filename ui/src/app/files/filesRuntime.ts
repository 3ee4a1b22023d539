/** Everything that the files page shows and does; transfers go on while it is closed. */
import { t } from 'i18next';
import { normalizeTransferId } from '../../../../contract/index.ts';
import type { AccountListController } from '../accounts/accountList.ts';
import type { Clock } from '../clock.ts';
import { toastStore } from '../kit/toast.ts';
import type { PageKey } from '../routes.ts';
import { createStore, derive, endAll, follow, type Readable, type Store } from '../store.ts';
import type { NetworkRuntime } from '../vpn/runtimeRecord.ts';
import type { StartupData } from '../vpn/startupData.ts';
import { createDirectTransfer, type DirectTransfer } from './directTransfer.ts';
import { drivePeers, driveReceivers, resolveSenderUsername } from './driveUpload.ts';
import { createIncomingTransfer, type IncomingTransfer } from './incomingTransfer.ts';
import { isReceiving } from './receiving.ts';
import { createRecipientFeed, type RecipientsState } from './recipientFeed.ts';
import { lookupRecipientName, selfCommonname } from './recipients.ts';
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
import { addTransferRecord, transferAccountKey } from './transferHistory.ts';
import { readTransferProgress } from './transferProgress.ts';
import { OfferRefused, openCompanyDrive, uploadFileToDrive, uploadFileViaQkd } from './transferRequests.ts';

/** The lists of a connection that has just come up are not complete at once. */
export const SETTLE_MS = 5000;

export type SendMode = 'drive' | 'direct';
/** A file on its way, for the top bar. */
export type QkdActivity = 'sending' | 'receiving' | 'idle';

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

export interface FilesRuntime {
  readonly recipients: Readable<RecipientsState>;
  readonly compose: Readable<ComposeState>;
  /** The connection is up, and has settled. */
  readonly isConnected: Readable<boolean>;
  readonly direct: DirectTransfer;
  readonly incoming: IncomingTransfer;
  readonly historyAccountKey: Readable<string>;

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
  start(): () => void;
}

interface Surroundings {
  clock: Clock;
  accounts: Pick<AccountListController, 'getState' | 'subscribe'>;
  startup: Readable<StartupData>;
  shownPage: Readable<PageKey>;
  network: NetworkRuntime;
  qkdActivity: Store<QkdActivity>;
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

export function createFilesRuntime({
  clock,
  accounts,
  startup,
  shownPage,
  network,
  qkdActivity,
}: Surroundings): FilesRuntime {
  const compose = createStore(EMPTY);
  const change = (changes: Partial<ComposeState>) => compose.setState({ ...compose.getState(), ...changes });
  const isConnected = createStore(false);
  const recipients = createRecipientFeed(clock);

  const account = () => accounts.getState().data.selectedAccount;
  const historyAccountKey = derive([accounts], () => transferAccountKey(account()));
  /** What becomes of a file while its page is closed would otherwise pass without a word. */
  const showStatus = (uploadStatus: string) => {
    change({ uploadStatus });
    if (shownPage.getState() !== 'files') toastStore.show(uploadStatus, { tone: 'info' });
  };
  const direct = createDirectTransfer(clock, showStatus);
  const nameOf = (senderId: string) => {
    const { directUsers, activeUsers } = recipients.getState();
    return lookupRecipientName(senderId, directUsers, activeUsers);
  };
  const incoming = createIncomingTransfer({ clock, historyAccountKey: historyAccountKey.getState, nameOf });

  // ---- Composing ----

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
    if (incoming.getState().transfer?.phase === 'cancelled') incoming.tell({ type: 'dismissed', what: 'transfer' });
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
    const groups = [...selection.selectedGroups];
    const snapshot = { fileName, fileSize, users: [...selection.selectedUsers], groups };
    change({ driveUpload: { ...snapshot, isDone: false }, uploadStatus: t('files.submit.sending') });

    const message = await uploadFileToDrive(file, {
      senderUsername: resolveSenderUsername(bootstrap),
      senderIp: String(network.getState().connectionData?.['Local IP'] ?? '').trim(),
      receivers: driveReceivers(selection, activeUsers, bootstrap),
      groups,
    }).catch(() => null);
    const isSent = message !== null;
    addTransferRecord(historyAccountKey.getState(), {
      kind: 'drive',
      outcome: isSent ? 'success' : 'failed',
      fileName,
      fileSize,
      peers: drivePeers(selection, activeUsers),
      at: clock.now(),
      detail: isSent ? '' : t('files.failure.upload'),
    });
    change({ driveUpload: isSent ? { ...snapshot, isDone: true } : null });
    showStatus(isSent ? message || t('files.notice.uploaded') : t('files.notice.failed'));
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

  // ---- What happens around ----

  function listenToHost(): (() => void)[] {
    const { on, onQkdProgress } = globalThis.desktopBridge ?? {};
    const onBackendGone = () => {
      direct.tell({ type: 'backendGone' });
      incoming.tell({ type: 'connectionLost' });
    };
    const ends = [
      on?.('users_update', ({ users }) => recipients.receiveRoster(users)),
      on?.('vpn-status', (event) => {
        if ('qkd_receive' in event) {
          incoming.tell({ type: 'asked', prompt: event.qkd_receive });
          nameSender();
        } else if ('qkd_receive_closed' in event) {
          incoming.tell({ type: 'withdrawn', prompt: event.closed_prompt });
        }
      }),
      on?.('qkd-status', ({ message: line, role, closed_prompt: prompt }) => {
        const worker = role.trim().toLowerCase();
        if (worker !== 'listener') direct.tell({ type: 'line', line });
        if (worker !== 'sender') incoming.tell({ type: 'line', line, prompt });
      }),
      onQkdProgress?.((event) => {
        const progress = readTransferProgress(event);
        const role = String(event.role ?? '')
          .trim()
          .toLowerCase();
        if (progress && role === 'sender') direct.tell({ type: 'progress', progress });
        if (progress && role === 'receiver') incoming.tell({ type: 'progress', progress });
      }),
      on?.('backend-crashed', onBackendGone),
      on?.('python-bridge-reset', onBackendGone),
    ];
    return ends.filter((end) => end !== undefined);
  }

  /** The lists that name the sender may come after the question. */
  function nameSender() {
    const { question } = incoming.getState();
    const senderName = question && !question.senderName && nameOf(question.senderId);
    if (senderName) incoming.tell({ type: 'senderNamed', senderName });
  }

  function start() {
    const tone = derive([network], () => network.getState().statusTone);
    const isEnabled = derive([accounts, startup], () => startup.getState().status === 'ready' && account() !== null);
    const onFilesPage = derive([shownPage], () => shownPage.getState() === 'files');
    const isHere = derive([isEnabled, onFilesPage], () => isEnabled.getState() && onFilesPage.getState());
    const ownId = derive([startup], () => normalizeTransferId(selfCommonname(startup.getState().bootstrap)));
    const activity = derive([direct, incoming], (): QkdActivity => {
      if (direct.getState().phase === 'sending') return 'sending';
      return isReceiving(incoming.getState()) ? 'receiving' : 'idle';
    });
    const updateRecipients = () =>
      recipients.update({
        networkConnected: tone.getState() === 'connected',
        available: isEnabled.getState() && isConnected.getState(),
        onFilesPage: onFilesPage.getState(),
        ownId: ownId.getState(),
      });
    return endAll([
      ...listenToHost(),
      follow(tone, (now) => {
        if (now === 'connected') return clock.after(SETTLE_MS, () => isConnected.setState(true));
        isConnected.setState(false);
        direct.tell({ type: 'disconnected' });
        incoming.tell({ type: 'connectionLost' });
      }),
      ...[tone, isEnabled, isConnected, onFilesPage, ownId].map((source) =>
        follow<unknown>(source, () => void updateRecipients()),
      ),
      follow(isHere, (here) => void (here && arrive())),
      follow(activity, (now) => void qkdActivity.setState(now)),
      recipients.subscribe(dropThoseWhoLeft),
      recipients.subscribe(nameSender),
      direct.start(),
    ]);
  }

  return {
    recipients,
    compose,
    isConnected,
    direct,
    incoming,
    historyAccountKey,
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
    start,
  };
}
