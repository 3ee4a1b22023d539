/** Connects the rules of a file on its way in to the host, the backend and the history. */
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
  /** Of the account that is selected now. */
  historyAccountKey(): string;
  /** Empty while no list names the device. */
  nameOf(senderId: string): string;
}

export function createIncomingTransfer({ clock, historyAccountKey, nameOf }: Surroundings): IncomingTransfer {
  const store = createStore(NOTHING_RECEIVED);
  /** Another account may be selected by the time that the file is there. */
  let askedAccountKey = '';

  function tell(event: ReceivingEvent) {
    const { state, effects } = reduceReceiving(store.getState(), event);
    store.setState(state);
    for (const effect of effects) carryOut(effect);
  }

  function carryOut(effect: ReceivingEffect) {
    switch (effect.type) {
      case 'answer':
        askedAccountKey = historyAccountKey();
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
        return void addTransferRecord(askedAccountKey || historyAccountKey(), {
          ...effect.record,
          peers,
          at: clock.now(),
        });
      }
    }
  }

  return { getState: store.getState, subscribe: store.subscribe, tell };
}
