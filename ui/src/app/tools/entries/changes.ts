/**
 * What was changed in a list, apart from the list: others may change that meanwhile, in a second window or from the
 * browser's extension. Nothing that somebody wrote gets lost, and nothing that was deleted comes back.
 */
import { type Entries, isSame, mergeEntry, type StoredEntry, versionOf } from './storedEntry.ts';

/** Null before it was added, and after it was deleted. */
interface Change {
  before: StoredEntry | null;
  after: StoredEntry | null;
}
/** By the entries' ids. */
export type Changes = ReadonlyMap<string, Change>;

const change = (entry: StoredEntry, before: StoredEntry | null, after: StoredEntry | null): Changes =>
  new Map([[entry.id ?? '', { before, after }]]);

export const addEntries = (entries: Entries): Changes =>
  new Map(entries.flatMap((entry) => [...change(entry, null, entry)]));
export const deleteEntry = (entry: StoredEntry): Changes => change(entry, entry, null);
export const editEntry = (entry: StoredEntry, fields: StoredEntry, now: number): Changes =>
  // The clock may have been set back.
  change(entry, entry, { ...entry, ...fields, updatedAt: Math.max(now, versionOf(entry) + 1) });

/** What becomes of an entry. It stays when somebody has written in it since it was deleted. */
function applied({ before, after }: Change, entry: StoredEntry): StoredEntry | null {
  if (after) return mergeEntry(before, after, entry);
  return before && versionOf(entry) <= versionOf(before) ? null : entry;
}

/** The list with the changes, whether or not some of them are in it already. */
export function applyChanges(changes: Changes, entries: Entries): StoredEntry[] {
  const ids = new Set(entries.map(({ id }) => id));
  const missing = [...changes].flatMap(([id, { after }]) => (after && !ids.has(id) ? [after] : []));
  const others = entries.flatMap((entry) => {
    const made = changes.get(entry.id ?? '');
    const after = made ? applied(made, entry) : entry;
    return after ? [after] : [];
  });
  return [...missing, ...others];
}

/** Both, as one change of each entry. */
export function joinChanges(earlier: Changes, later: Changes): Changes {
  const joined = new Map(earlier);
  for (const [id, made] of later) {
    const first = earlier.get(id);
    joined.set(id, first ? joinChange(first, made) : made);
  }
  return joined;
}

function joinChange(first: Change, made: Change): Change {
  if (first.after) {
    const after = applied(made, first.after);
    return { before: after ? first.before : made.before, after };
  }
  // It was deleted. Only what was written after that brings it back, as good as new.
  const isOlder = made.before && versionOf(made.after ?? made.before) <= versionOf(first.before ?? {});
  return isOlder ? first : { before: made.after ? null : made.before, after: made.after };
}

/** What is left of the changes once those that were sent are done. */
export const changesSince = (sent: Changes, changes: Changes): Changes =>
  new Map(
    [...changes].flatMap(([id, made]): [string, Change][] => {
      const done = sent.get(id);
      if (!done) return [[id, made]];
      if (isSame(done.after, made.after)) return [];
      return [[id, { ...made, before: made.after ? done.after : made.before }]];
    }),
  );
