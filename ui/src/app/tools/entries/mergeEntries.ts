/**
 * How a list that was changed here meets the backend's list, which others may have changed meanwhile: a second window,
 * or the browser's extension. Nothing that somebody wrote gets lost, and nothing that was deleted comes back.
 */

/** What a tool stores. The layers below the tool's screen know no more of it. */
export interface StoredEntry {
  id?: string;
  createdAt?: number;
  updatedAt?: number;
  [field: string]: unknown;
}

/** A list with changes that the backend may not have yet. */
export interface ChangedList {
  entries: readonly StoredEntry[];
  /** The backend's list as it was when the changes began. */
  base: readonly StoredEntry[];
  /** What was deleted, each with the version that it had. */
  removed: readonly (readonly [id: string, version: number])[];
}

export const versionOf = ({ updatedAt, createdAt }: StoredEntry): number => updatedAt ?? createdAt ?? 0;

const byId = (entries: readonly StoredEntry[]) => new Map(entries.map((entry) => [entry.id, entry]));

/** The list after a change, with what the merge has to know of the change. */
export function applyChange(
  { entries, base, removed }: ChangedList,
  change: (entries: readonly StoredEntry[]) => readonly StoredEntry[],
): ChangedList {
  const next = change(entries);
  const [before, after] = [byId(entries), byId(next)];
  const gone = entries.flatMap((entry) =>
    entry.id && !after.has(entry.id) ? [[entry.id, versionOf(entry)] as const] : [],
  );
  return {
    entries: next,
    // What comes back is new, or the merge would take it for deleted elsewhere.
    base: base.filter(({ id }) => before.has(id) || !after.has(id)),
    removed: [...removed.filter(([id]) => !after.has(id)), ...gone],
  };
}

/** The backend's list with the changes. */
export function mergeEntries(changed: ChangedList, stored: readonly StoredEntry[]): StoredEntry[] {
  const [ours, base, theirs] = [byId(changed.entries), byId(changed.base), byId(stored)];
  const removed = new Map(changed.removed);
  const isNew = (entry: StoredEntry) => {
    if (!entry.id || theirs.has(entry.id)) return false;
    const before = base.get(entry.id);
    return !before || !isSameEntry(entry, before);
  };
  const merged = stored.flatMap((entry) => {
    const own = entry.id && ours.get(entry.id);
    if (own) return [mergeEntry(base.get(entry.id), own, entry)];
    const version = removed.get(entry.id ?? '');
    return version !== undefined && versionOf(entry) <= version ? [] : [entry];
  });
  return [...changed.entries.filter(isNew), ...merged];
}

/** A field that only one side has changed is that side's; of the rest, the newer version's. */
function mergeEntry(base: StoredEntry | undefined, own: StoredEntry, stored: StoredEntry): StoredEntry {
  const newer = versionOf(own) >= versionOf(stored) ? own : stored;
  if (!base) return newer;
  const merged = { ...newer };
  for (const field of new Set([...Object.keys(own), ...Object.keys(stored)])) {
    if (isSame(own[field], base[field])) merged[field] = stored[field];
    else if (isSame(stored[field], base[field])) merged[field] = own[field];
  }
  return merged;
}

const isSame = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

const isSameEntry = (a: StoredEntry, b: StoredEntry): boolean =>
  Object.keys({ ...a, ...b }).every((field) => isSame(a[field], b[field]));

/** In any order. */
export function isSameList(a: readonly StoredEntry[], b: readonly StoredEntry[]): boolean {
  const known = byId(b);
  return a.length === b.length && a.every((entry) => isSameEntry(entry, known.get(entry.id) ?? {}));
}
