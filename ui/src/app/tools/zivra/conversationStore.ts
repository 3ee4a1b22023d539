import { asRecord } from '../../requests.ts';
import { localStore } from '../../storage.ts';
import { createStore, type Readable } from '../../store.ts';
import { decryptLocally, encryptLocally } from '../toolSecrets.ts';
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
 * The conversations of an account, or null until they have been read. They are encrypted in the page's storage, which
 * all windows share. Changes that cannot be saved are kept until the window is closed, for example if the stored list
 * cannot be decrypted and would be overwritten.
 */
export interface ConversationStore extends Readable<Conversations | null> {
  /** Reads the stored conversations. */
  load(): Promise<void>;
  /** Shows the change immediately, and then applies it to the stored list, which other windows may have changed. */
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
      // The changes are saved the next time.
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

/** Throws if the stored list cannot be decrypted. */
async function readConversations(storageId: string): Promise<Conversations> {
  const text = localStore.read(widgetStorageKey(storageId, CONVERSATIONS));
  if (!text) return [];
  const value: unknown = JSON.parse(text);
  // Earlier versions did not encrypt the list.
  const list: unknown = Array.isArray(value)
    ? value
    : JSON.parse(await decryptLocally(storageId, asRecord(value) ?? {}));
  if (!Array.isArray(list)) throw new Error('This is no list of conversations.');
  return conversationsOf(list);
}

async function writeConversations(storageId: string, all: Conversations): Promise<void> {
  writeWidgetValue(storageId, CONVERSATIONS, await encryptLocally(storageId, JSON.stringify(all)));
}

/**
 * Moves the conversations of earlier versions, which did not separate accounts, to this account. Returns whether there
 * were any.
 */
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
