import { use, useCallback, useEffect, useState } from 'react';
import { ToolContext } from '../../kit/tool/ToolContext.ts';
import { addEntries, type Changes, deleteEntry } from './changes.ts';
import { createDraft } from './draft.ts';
import { useEntryToast } from './EntryToast.tsx';
import type { EntryToolId } from './entryStore.ts';
import type { StoredEntry } from './storedEntry.ts';
import { useCleared, useEntries } from './useEntries.ts';

/** What the screens of tools with entries have in common: the list, the form over it, messages, and taking back. */
export function useEntryScreen<Entry extends StoredEntry, Form>(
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
    showToast({ message: told, undo: () => change(addEntries([entry])) });
  };
  return { kept, draft, form, setForm, message, setMessage, toast, showToast, remove };
}
