import { useCallback, useEffect, useMemo, useState } from 'react';
import { useStore } from '../../store.ts';
import { createDecryptedSecrets, type DecryptedSecrets } from './decryptedSecrets.ts';
import { createEntryStore, type EntryStore, type EntryToolId } from './entryStore.ts';
import type { StoredEntry } from './storedEntry.ts';

export interface ToolEntries<E> {
  /** "failed" if no list could be loaded. The entries are then only those that were added or changed here. */
  status: 'loading' | 'ready' | 'failed';
  entries: E[];
  store: EntryStore;
  secrets: DecryptedSecrets;
  reload: () => void;
}

/** The entries of a tool. `read` selects the complete ones. */
export function useEntries<E extends StoredEntry>(
  toolId: EntryToolId,
  read: (stored: readonly StoredEntry[]) => E[],
): ToolEntries<E> {
  const [store] = useState(() => createEntryStore(toolId));
  const [secrets] = useState(() => createDecryptedSecrets(toolId));
  const [isLoading, setLoading] = useState(true);
  const { entries: stored, isComplete } = useStore(store);
  const entries = useMemo(() => {
    // React needs unique ids.
    const byId = new Map(read(stored).map((entry) => [entry.id, entry]));
    return [...byId.values()];
  }, [read, stored]);

  const reload = useCallback(() => {
    setLoading(true);
    void store.load().then(() => setLoading(false));
  }, [store]);
  useEffect(() => {
    const stop = store.follow();
    reload();
    return stop;
  }, [store, reload]);

  return { status: isComplete ? 'ready' : isLoading ? 'loading' : 'failed', entries, store, secrets, reload };
}

/** Calls `onCleared` when all entries of the tool were deleted, in this window or another. */
export function useCleared(toolId: EntryToolId, onCleared: () => void): void {
  useEffect(
    () => globalThis.desktopBridge?.on?.('widget-data-clear', ({ widgetId }) => widgetId === toolId && onCleared()),
    [toolId, onCleared],
  );
}
