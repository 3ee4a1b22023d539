/**
 * What was changed in a list, apart from the list: others may change that meanwhile, in a second window or from the
 * browser's extension. Nothing that somebody wrote gets lost, and nothing that was deleted comes back.
 */
import { type Entries, isSame, mergeEntry, type StoredEntry, versionOf } from './storedEntry.ts';

interface Change {
  /** The entry as it should be, or as it was when it was deleted. */
  entry: StoredEntry;
  isDeleted?: boolean;
  /** How the entry was before it was edited. */
  before?: StoredEntry;
}
/** By the entries' ids. */
export type Changes = ReadonlyMap<string, Change>;

const changeOf = (change: Change): Changes => new Map([[change.entry.id ?? '', change]]);

export const addEntries = (entries: Entries): Changes => new Map(entries.map((entry) => [entry.id ?? '', { entry }]));
export const deleteEntry = (entry: StoredEntry): Changes => changeOf({ entry, isDeleted: true });
export const editEntry = (before: StoredEntry, fields: StoredEntry, now: number): Changes =>
  // The clock may have been set back.
  changeOf({ before, entry: { ...before, ...fields, updatedAt: Math.max(now, versionOf(before) + 1) } });
/** Takes a delete back, as the smallest possible edit: it is newer than the delete, and the entry keeps its place. */
export const restoreEntry = (entry: StoredEntry): Changes => editEntry(entry, {}, 0);

/** The list with the changes, whether or not some of them are in it already. */
export function applyChanges(changes: Changes, entries: Entries): StoredEntry[] {
  const ids = new Set(entries.map(({ id }) => id));
  const missing = [...changes].flatMap(([id, change]) => (ids.has(id) ? [] : [change]));
  const present = entries.map((entry) => joinChange({ entry }, changes.get(entry.id ?? '')));
  return [...missing, ...present].flatMap(({ entry, isDeleted }) => (isDeleted ? [] : [entry]));
}

/** Both, as one change of each entry. */
export const joinChanges = (earlier: Changes, later: Changes): Changes =>
  new Map([...later, ...[...earlier].map(([id, change]) => [id, joinChange(change, later.get(id))] as const)]);

/** The newer version decides whether the entry is there. A delete has the version of what it deleted. */
function joinChange(earlier: Change, later: Change | undefined): Change {
  if (!later) return earlier;
  const [one, other] = [versionOf(earlier.entry), versionOf(later.entry)];
  return {
    entry: mergeEntry(later.before ?? later.entry, later.entry, earlier.entry),
    isDeleted: (one >= other && earlier.isDeleted) || (other >= one && later.isDeleted),
    before: earlier.before ?? earlier.entry,
  };
}

/** What is left of the changes once those that were sent are done. */
export const changesSince = (sent: Changes, changes: Changes): Changes =>
  new Map(
    [...changes].flatMap(([id, change]): [string, Change][] => {
      const done = sent.get(id);
      if (!done) return [[id, change]];
      const isDone = isSame(done.entry, change.entry) && Boolean(done.isDeleted) === Boolean(change.isDeleted);
      return isDone ? [] : [[id, { ...change, before: done.entry }]];
    }),
  );
