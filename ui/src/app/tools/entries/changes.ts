import { type StoredEntry, versionOf } from './mergeEntries.ts';

type Entries<E extends StoredEntry> = readonly E[];

/** The entry with the changes of a form. It may have been deleted meanwhile, and others may have changed it since. */
export const putEntry =
  <E extends StoredEntry>(opened: E, changes: Partial<E>, now: number) =>
  (all: Entries<E>): Entries<E> => {
    const current = all.find(({ id }) => id === opened.id) ?? opened;
    // A change that had to wait. The clock may have been set back, so the time alone does not tell.
    if (versionOf(current) > Math.max(now, versionOf(opened))) return all;
    const changed = { ...current, ...changes, updatedAt: Math.max(now, versionOf(current) + 1) };
    return [changed, ...all.filter(({ id }) => id !== opened.id)];
  };

/** Deletes an entry, and can put it back as it was last. */
export function removal<E extends StoredEntry>(entry: E) {
  let removed = entry;
  return {
    remove(all: Entries<E>): E[] {
      removed = all.find(({ id }) => id === entry.id) ?? removed;
      return all.filter(({ id }) => id !== entry.id);
    },
    restore: (all: Entries<E>): Entries<E> => (all.some(({ id }) => id === entry.id) ? all : [removed, ...all]),
  };
}
