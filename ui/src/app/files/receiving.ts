/** The steps of receiving a file from a colleague: from a state and an event to the next state and its effects. */
import { t } from 'i18next';
import { normalizeTransferId, type QkdPromptResponse } from '../../../../contract/index.ts';
import { fileNameOfPath } from '../fileNameOfPath.ts';
import { parseQkdReceiveMessage, type QkdReceiveRequest, repairPathText } from './receiveQuestion.ts';
import type { NewTransferRecord, TransferOutcome } from './transferHistory.ts';
import { isErrorLine } from './transferLines.ts';
import { progressAtStart, type TransferProgress } from './transferProgress.ts';

/** A file that the user has accepted. */
export interface ActiveReceive extends QkdReceiveRequest {
  phase: 'receiving' | 'cancelling' | 'cancelled';
  acceptedAt: number;
  progress: TransferProgress | null;
}

export interface ReceivingState {
  question: QkdReceiveRequest | null;
  transfer: ActiveReceive | null;
  /** The path of a received file, until the user has closed the message about it. */
  savedPath: string;
  /** Why a question was withdrawn, until the user has closed the message about it. */
  aborted: string;
  /** A file could not be received, and the user has not closed the message about it yet. */
  failed: boolean;
  /** Identifies the transfer that was last added to the history. */
  lastRecordKey: string;
}

export const NOTHING_RECEIVED: ReceivingState = {
  question: null,
  transfer: null,
  savedPath: '',
  aborted: '',
  failed: false,
  lastRecordKey: '',
};

export type ReceivingEvent =
  | { type: 'asked'; prompt: string }
  | { type: 'senderNamed'; senderName: string }
  /** Without a text, the current question is withdrawn. */
  | { type: 'withdrawn'; prompt?: string }
  | { type: 'answered'; accept: boolean; folder: string; at: number }
  | { type: 'line'; line: string; prompt?: string }
  | { type: 'progress'; progress: TransferProgress }
  | { type: 'cancel' }
  | { type: 'cancelAnswered'; acceptedAt: number; ok: boolean }
  /** The connection or the backend has ended, and the transfer with it. */
  | { type: 'connectionLost' }
  | { type: 'dismissed'; what: 'savedPath' | 'aborted' | 'failed' | 'transfer' };

/** A record for the history, without its time. */
type ReceiveRecord = Omit<NewTransferRecord, 'at'>;

export type ReceivingEffect =
  | { type: 'answer'; answer: QkdPromptResponse }
  | { type: 'cancel'; acceptedAt: number }
  | { type: 'notCancelled' }
  | { type: 'record'; record: ReceiveRecord };

interface ReceivingStep {
  state: ReceivingState;
  effects: ReceivingEffect[];
}

/** Whether a transfer is still running. */
export const isReceiving = ({ transfer }: ReceivingState): boolean =>
  transfer !== null && transfer.phase !== 'cancelled';

export function reduceReceiving(state: ReceivingState, event: ReceivingEvent): ReceivingStep {
  const { question, transfer } = state;
  const become = (changes: Partial<ReceivingState>, ...effects: ReceivingEffect[]): ReceivingStep => ({
    state: { ...state, ...changes },
    effects,
  });
  switch (event.type) {
    case 'asked': {
      const promptText = event.prompt.trim();
      if (!promptText) return become({});
      return become({ question: { ...parseQkdReceiveMessage(promptText), senderName: '', promptText } });
    }
    case 'senderNamed':
      return become({ question: question && { ...question, senderName: event.senderName } });
    case 'withdrawn': {
      const isMeant = event.prompt === undefined || event.prompt.trim() === question?.promptText;
      return question && isMeant ? become({ question: null, aborted: t('files.aborted.withdrawn') }) : become({});
    }
    case 'answered': {
      if (!question) return become({});
      const { promptText } = question;
      const decision = event.accept ? 'Y' : 'N';
      const answer: ReceivingEffect = {
        type: 'answer',
        answer: { decision, save_path: event.folder.trim(), promptText },
      };
      if (!event.accept) return become({ question: null }, answer);
      const progress = progressAtStart(bytesOf(question.size) ?? 0);
      const accepted: ActiveReceive = { ...question, phase: 'receiving', acceptedAt: event.at, progress };
      return become({ question: null, transfer: accepted }, answer);
    }
    case 'progress':
      return isReceiving(state) ? changeTransfer(state, { progress: event.progress }) : become({});
    case 'line':
      return readLine(state, event.line.trim(), event.prompt);
    case 'cancel':
      if (transfer?.phase !== 'receiving') return become({});
      return {
        ...changeTransfer(state, { phase: 'cancelling' }),
        effects: [{ type: 'cancel', acceptedAt: transfer.acceptedAt }],
      };
    case 'cancelAnswered':
      if (transfer?.phase !== 'cancelling' || transfer.acceptedAt !== event.acceptedAt) return become({});
      if (event.ok) return cancelled(state, t('files.failure.youCancelled'));
      // The transfer continues.
      return { ...changeTransfer(state, { phase: 'receiving' }), effects: [{ type: 'notCancelled' }] };
    case 'connectionLost':
      if (transfer?.phase === 'cancelling') return cancelled(state, t('files.failure.youCancelled'));
      if (transfer?.phase !== 'receiving') return become({});
      return recorded({ ...state, transfer: null }, transfer, 'failed', t('files.failure.connectionLost'));
    case 'dismissed':
      return become({ [event.what]: NOTHING_RECEIVED[event.what] });
  }
}

function readLine(state: ReceivingState, line: string, prompt = ''): ReceivingStep {
  const { question, transfer } = state;
  const unchanged = { state, effects: [] };
  const isAbout = (asked: QkdReceiveRequest | null) =>
    asked !== null && (!prompt || prompt.trim() === asked.promptText);

  const abort = /^(?:error\s*:?\s*)?aborted_by_sender\s*:?(.*)/is.exec(line);
  if (abort) {
    const sender = normalizeTransferId(abort[1] ?? '');
    const isFrom = ({ senderId }: QkdReceiveRequest) => !sender || sender === normalizeTransferId(senderId);
    if (question && isFrom(question) && isAbout(question)) {
      return { state: { ...state, question: null, aborted: t('files.aborted.cancelled') }, effects: [] };
    }
    if (transfer && isReceiving(state) && isFrom(transfer)) return cancelled(state, t('files.failure.senderCancelled'));
    return unchanged;
  }
  if (isErrorLine(line) || /^error during reception:/i.test(line)) {
    if (!transfer || !isReceiving(state) || !isAbout(transfer)) return unchanged;
    if (transfer.phase === 'cancelling') return cancelled(state, t('files.failure.youCancelled'));
    const next = { ...state, transfer: null, failed: true };
    return recorded(next, transfer, 'failed', t('files.failure.notArrived'));
  }
  const savedPath = repairPathText(/^file saved to:(.*)/is.exec(line)?.[1] ?? '');
  if (!savedPath) return unchanged;
  const arrived = isAbout(transfer) ? transfer : null;
  const next = { ...state, savedPath, transfer: arrived ? null : transfer, failed: false };
  return recorded(next, arrived, 'success', '', savedPath);
}

const changeTransfer = (state: ReceivingState, changes: Partial<ActiveReceive>): ReceivingStep => ({
  state: { ...state, transfer: state.transfer && { ...state.transfer, ...changes } },
  effects: [],
});

function cancelled(state: ReceivingState, detail: string): ReceivingStep {
  const { state: next } = changeTransfer(state, { phase: 'cancelled', progress: null });
  return recorded(next, state.transfer, 'cancelled', detail);
}

/** Adds a transfer to the history when it ends. Later messages about the same transfer do not add another record. */
function recorded(
  state: ReceivingState,
  transfer: ActiveReceive | null,
  outcome: TransferOutcome,
  detail: string,
  savedPath = '',
): ReceivingStep {
  const lastRecordKey = transfer ? `accepted:${transfer.acceptedAt}` : `saved:${savedPath}`;
  if (lastRecordKey === state.lastRecordKey) return { state, effects: [] };
  const { senderId = '', senderName = '', size = '' } = transfer ?? {};
  const record: ReceiveRecord = {
    kind: 'received',
    outcome,
    fileName: transfer?.fileName || fileNameOfPath(savedPath),
    fileSize: bytesOf(size),
    peers: senderId || senderName ? [{ id: senderId, name: senderName }] : [],
    detail,
    savedPath,
  };
  return { state: { ...state, lastRecordKey }, effects: [{ type: 'record', record }] };
}

/** Null if the size is unknown or not a number. */
function bytesOf(size: string): number | null {
  const bytes = Number(size.replaceAll(',', '') || Number.NaN);
  return Number.isFinite(bytes) ? bytes : null;
}
