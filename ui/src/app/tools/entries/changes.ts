import { type StoredEntry, versionOf } from './mergeEntries.ts';

type Entries<E extends StoredEntry> = readonly E[];

/** The entry with the changes of a form, newer than any version that is there. It may have been deleted meanwhile. */
export const putEntry =
  <E extends StoredEntry>(opened: E, changes: Partial<E>, now: number) =>
  (all: Entries<E>): E[] => {
    const current = all.find(({ id }) => id === opened.id) ?? opened;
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
