import { type StoredEntry, versionOf } from './mergeEntries.ts';

type Entries = readonly StoredEntry[];

/** Adding an entry again, after the first attempt was not safe, gives no second one. */
export const addEntry =
  (...added: StoredEntry[]) =>
  (all: Entries): StoredEntry[] => {
    const ids = new Set(added.map(({ id }) => id));
    return [...added, ...all.filter(({ id }) => !ids.has(id))];
  };

/** The entry with the changes of a form. It may have been deleted meanwhile, and others may have changed it since. */
export const putEntry =
  (opened: StoredEntry, changes: StoredEntry, now: number) =>
  (all: Entries): Entries => {
    const found = all.find(({ id }) => id === opened.id);
    const current = found ?? opened;
    // A change that had to wait. The clock may have been set back, so the time alone does not tell.
    if (versionOf(current) > Math.max(now, versionOf(opened))) return all;
    const changed = { ...current, ...changes, updatedAt: Math.max(now, versionOf(current) + 1) };
    return found ? all.map((entry) => (entry === found ? changed : entry)) : [changed, ...all];
  };

/** Deletes an entry, and can put it back as it was last. */
export function removal(entry: StoredEntry) {
  let removed = entry;
  return {
    remove(all: Entries): StoredEntry[] {
      removed = all.find(({ id }) => id === entry.id) ?? removed;
      return all.filter(({ id }) => id !== entry.id);
    },
    restore: (all: Entries): Entries => (all.some(({ id }) => id === entry.id) ? all : [removed, ...all]),
  };
}
