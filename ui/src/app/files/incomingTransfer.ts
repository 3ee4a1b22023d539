/** Connects the steps in `receiving.ts` to the host, the backend and the history. */
import { t } from 'i18next';
import type { Clock } from '../clock.ts';
import { toastStore } from '../kit/toast.ts';
import { fetchEndpoint } from '../requests.ts';
import { createStore, type Readable } from '../store.ts';
import {
  NOTHING_RECEIVED,
  type ReceivingEffect,
  type ReceivingEvent,
  type ReceivingState,
  reduceReceiving,
} from './receiving.ts';
import { addTransferRecord } from './transferHistory.ts';

export interface IncomingTransfer extends Readable<ReceivingState> {
  tell(event: ReceivingEvent): void;
}

interface Surroundings {
  clock: Clock;
  /** The key of the selected account. */
  historyAccountKey(): string;
  /** Empty if no list contains the device. */
  nameOf(senderId: string): string;
}

export function createIncomingTransfer({ clock, historyAccountKey, nameOf }: Surroundings): IncomingTransfer {
  const store = createStore(NOTHING_RECEIVED);
  /** The account that has accepted the file. Another one may be selected when the file arrives. */
  let receivingAccountKey = '';

  function tell(event: ReceivingEvent) {
    const { state, effects } = reduceReceiving(store.getState(), event);
    store.setState(state);
    for (const effect of effects) carryOut(effect);
  }

  function carryOut(effect: ReceivingEffect) {
    switch (effect.type) {
      case 'answer':
        receivingAccountKey = historyAccountKey();
        return globalThis.desktopBridge?.send?.('qkd-prompt-response', effect.answer);
      case 'notCancelled':
        return toastStore.show(t('files.notice.failed'), { tone: 'error' });
      case 'cancel': {
        const answer = (ok: boolean) => tell({ type: 'cancelAnswered', acceptedAt: effect.acceptedAt, ok });
        return void fetchEndpoint('GET /restart_listener').then(
          () => answer(true),
          () => answer(false),
        );
      }
      case 'record': {
        const peers = effect.record.peers.map(({ id, name }) => ({ id, name: name || nameOf(id) || id }));
        return void addTransferRecord(receivingAccountKey || historyAccountKey(), {
          ...effect.record,
          peers,
          at: clock.now(),
        });
      }
    }
  }

  return { getState: store.getState, subscribe: store.subscribe, tell };
}
