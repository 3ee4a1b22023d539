import { asRecord } from '../../requests.ts';
import { localStore } from '../../storage.ts';
import { createStore, type Readable } from '../../store.ts';
import { openLocally, sealLocally } from '../toolSecrets.ts';
import { readWidgetValue, removeWidgetValue, widgetStorageKey, writeWidgetValue } from '../toolValues.ts';
import {
  CONVERSATIONS,
  inTurnWithConversations,
  LEGACY_STORAGE_ID,
  MODEL_CHOICE,
  NO_ACCOUNT_STORAGE_ID,
} from './accountStorage.ts';
import { type Conversations, type ConversationsChange, conversationsOf } from './conversations.ts';

/**
 * An account's conversations: null until they have been read. They lie sealed in the page's storage, which all windows
 * share. What cannot be stored there, or would overwrite a list that does not open, is kept for as long as the window
 * lives.
 */
export interface ConversationStore extends Readable<Conversations | null> {
  /** Reads what is stored. */
  load(): Promise<void>;
  /** Shows the change at once and stores it, beside whatever other windows have changed. */
  change(change: ConversationsChange): void;
}

export function createConversationStore(storageId: string): ConversationStore {
  const shown = createStore<Conversations | null>(null);
  let stored: Conversations = [];
  let unsaved: readonly ConversationsChange[] = [];
  const withChanges = (changes: readonly ConversationsChange[]) => changes.reduce((all, change) => change(all), stored);
  const show = () => shown.setState(withChanges(unsaved));

  async function synchronise(): Promise<void> {
    try {
      await inTurnWithConversations(storageId, async () => {
        stored = await readConversations(storageId);
        if (unsaved.length === 0) return;
        const saved = unsaved;
        const next = withChanges(saved);
        await writeConversations(storageId, next);
        stored = next;
        unsaved = unsaved.slice(saved.length);
      });
    } catch {
      // The changes wait for the next time.
    }
    show();
  }

  return {
    ...shown,
    load: synchronise,
    change(change) {
      unsaved = [...unsaved, change];
      show();
      void synchronise();
    },
  };
}

/** Fails when there is something that does not open. */
async function readConversations(storageId: string): Promise<Conversations> {
  const text = localStore.read(widgetStorageKey(storageId, CONVERSATIONS));
  if (!text) return [];
  const value: unknown = JSON.parse(text);
  // Earlier versions stored the list as it is.
  const list: unknown = Array.isArray(value) ? value : JSON.parse(await openLocally(storageId, asRecord(value) ?? {}));
  if (!Array.isArray(list)) throw new Error('This is no list of conversations.');
  return conversationsOf(list);
}

async function writeConversations(storageId: string, all: Conversations): Promise<void> {
  writeWidgetValue(storageId, CONVERSATIONS, await sealLocally(storageId, JSON.stringify(all)));
}

/** Gives the account the conversations from before they were kept by account; true when there were any. */
export async function migrateZivraHistory(storageId: string, allowed: boolean): Promise<boolean> {
  if (!allowed || storageId === NO_ACCOUNT_STORAGE_ID) return false;
  const isStored = () => localStore.read(widgetStorageKey(storageId, CONVERSATIONS)) !== null;
  try {
    return await inTurnWithConversations(LEGACY_STORAGE_ID, () =>
      inTurnWithConversations(storageId, async () => {
        const legacy = isStored() ? [] : await readConversations(LEGACY_STORAGE_ID);
        if (legacy.length === 0) return false;
        const choice = readWidgetValue(LEGACY_STORAGE_ID, MODEL_CHOICE);
        if (choice) writeWidgetValue(storageId, MODEL_CHOICE, choice);
        await writeConversations(storageId, legacy);
        removeWidgetValue(LEGACY_STORAGE_ID, CONVERSATIONS);
        removeWidgetValue(LEGACY_STORAGE_ID, MODEL_CHOICE);
        return true;
      }),
    );
  } catch {
    return false;
  }
}
