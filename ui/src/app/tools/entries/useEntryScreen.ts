import { type ReactNode, use, useCallback, useEffect, useRef, useState } from 'react';
import { ToolContext } from '../../kit/tool/ToolContext.ts';
import type { WidgetSecretRecord } from '../toolSecrets.ts';
import { type Changes, deleteEntry, restoreEntry } from './changes.ts';
import { createDraft } from './draft.ts';
import { useEntryToast } from './EntryToast.tsx';
import type { EntryToolId } from './entryStore.ts';
import type { StoredEntry } from './storedEntry.ts';
import { type ToolEntries, useCleared, useEntries } from './useEntries.ts';

export interface EntryScreen<Entry = unknown> {
  kept: ToolEntries<Entry>;
  /** What went wrong last, in words. */
  message: string;
  setMessage: (message: string) => void;
  toast: ReactNode;
}

/** What the screens of tools with entries have in common: the list, the form over it, messages, and taking back. */
export function useEntryScreen<Entry extends StoredEntry & { secret: WidgetSecretRecord }, Form>(
  toolId: EntryToolId,
  read: (stored: readonly StoredEntry[]) => Entry[],
  words: { undo: string; unableToSave: string },
) {
  const kept = useEntries(toolId, read);
  const { store, secrets } = kept;
  const { placement } = use(ToolContext);
  const [draft] = useState(() => createDraft<Form>(toolId, placement));
  const [form, setForm] = useState<Form | null>(null);
  const [message, setMessage] = useState('');
  const { toast, show: showToast } = useEntryToast(words.undo);

  const wanted = useRef<Entry | null>(null);
  const showForm = (next: Form | null) => {
    wanted.current = null;
    setForm(next);
  };
  /** Opens the entry that was pressed last. Its text may come late: it never takes the place of a form that is open. */
  const open = async (entry: Entry, formOf: (text: string) => Form, failure: string) => {
    wanted.current = entry;
    setMessage('');
    const text = await secrets.open(entry.secret).catch(() => null);
    if (wanted.current !== entry) return;
    if (text === null) setMessage(failure);
    else setForm((current) => current ?? formOf(text));
  };

  // What was being written when the window closed.
  useEffect(() => {
    void draft.read().then((written) => written && setForm((current) => current ?? written));
  }, [draft]);
  const onCleared = useCallback(() => {
    draft.forget();
    secrets.forget();
    showToast(null);
    setForm(null);
    setMessage('');
  }, [draft, secrets, showToast]);
  useCleared(toolId, onCleared);

  const change = (changes: Changes) => void store.change(changes).catch(() => setMessage(words.unableToSave));
  const remove = (entry: Entry, told: string) => {
    change(deleteEntry(entry));
    showToast({ message: told, undo: () => change(restoreEntry(entry)) });
  };
  return { kept, draft, form, showForm, open, message, setMessage, toast, showToast, remove };
}
