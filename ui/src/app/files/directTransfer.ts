/** Connects the steps in `sending.ts` to the backend, the clock and the history. */
import { t } from 'i18next';
import type { Clock } from '../clock.ts';
import { type ToastTone, toastStore } from '../kit/toast.ts';
import { fetchEndpoint } from '../requests.ts';
import { createStore, derive, follow, type Readable } from '../store.ts';
import {
  type DirectTransferState,
  NO_DIRECT_TRANSFER,
  reduceSending,
  type SendingEffect,
  type SendingEvent,
} from './sending.ts';
import { addTransferRecord, updateTransferRecord } from './transferHistory.ts';

/** How long a colleague has to answer. */
const RESPONSE_MS = 300_000;

export interface DirectTransfer extends Readable<DirectTransferState> {
  tell(event: SendingEvent): void;
  /** Limits the time for the colleague's answer, until the returned function is called. */
  start(): () => void;
}

export function createDirectTransfer(
  clock: Clock,
  showStatus: (text: string, tone?: ToastTone) => void,
): DirectTransfer {
  const store = createStore(NO_DIRECT_TRANSFER);
  let recordId = '';

  function tell(event: SendingEvent) {
    const { state, effects } = reduceSending(store.getState(), event);
    store.setState(state);
    for (const effect of effects) carryOut(effect);
  }

  function carryOut(effect: SendingEffect) {
    switch (effect.type) {
      case 'status':
        return showStatus(effect.text, effect.tone);
      case 'notCancelled':
        return toastStore.show(t('files.notice.failed'), { tone: 'error' });
      case 'cancel': {
        const { startedAt, before } = effect;
        const answer = (ok: boolean) => tell({ type: 'cancelAnswered', startedAt, before, ok });
        const call = before === 'waiting_response' ? 'GET /abort_sender' : 'GET /stop_sender';
        return void fetchEndpoint(call).then(
          () => answer(true),
          () => answer(false),
        );
      }
      case 'record': {
        const { offer, outcome, detail } = effect;
        const { accountKey, recipientName, recipientCommonname, fileName, fileSize } = offer;
        const peers = [{ name: recipientName, id: recipientCommonname }];
        const record = { kind: 'sent', outcome, fileName, fileSize, peers, at: clock.now(), detail } as const;
        recordId = addTransferRecord(accountKey, record);
        return;
      }
      case 'recordSuccess':
        return updateTransferRecord(effect.offer.accountKey, recordId, { outcome: 'success', detail: '' });
    }
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    tell,
    start: () =>
      follow(
        derive([store], () => store.getState().phase === 'waiting_response'),
        (waits) => (waits ? clock.after(RESPONSE_MS, () => tell({ type: 'cancel' })) : undefined),
      ),
  };
}
