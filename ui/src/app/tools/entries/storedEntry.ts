import { sameJson } from '../../sameJson.ts';

/** An entry of any tool. Only the tool's screen knows the other fields. */
export interface StoredEntry {
  id?: string;
  createdAt?: number;
  updatedAt?: number;
  [field: string]: unknown;
}

export type Entries = readonly StoredEntry[];

export const versionOf = ({ updatedAt, createdAt }: StoredEntry): number => updatedAt ?? createdAt ?? 0;

/**
 * Merges an entry that was changed in two places. A field that only one side has changed is taken from there, and all
 * others from the newer version.
 */
export function mergeEntry(before: StoredEntry, own: StoredEntry, other: StoredEntry): StoredEntry {
  const newer = versionOf(own) >= versionOf(other) ? own : other;
  const merged = { ...newer };
  for (const field of Object.keys({ ...own, ...other })) {
    if (field === 'updatedAt') continue;
    if (sameJson(own[field], before[field])) merged[field] = other[field];
    else if (sameJson(other[field], before[field])) merged[field] = own[field];
  }
  return merged;
}
