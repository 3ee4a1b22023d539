import type { Clock } from '../../clock.ts';
import { withinPatience } from '../../patience.ts';
import { fetchEndpointRecord, isRefusal } from '../../requests.ts';
import { entriesOf } from './keptChanges.ts';
import type { Entries, StoredEntry } from './storedEntry.ts';

/** Reads the backend's list. Null if it does not answer, or refuses. */
export async function readBackend(widgetId: string, clock: Clock): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('GET /widgets/entries', { query: { widgetId } });
  return listIn(await withinPatience(call, clock).catch(() => null));
}

/**
 * Replaces the backend's list and returns the new one. Null if the backend did not accept all entries. This has no time
 * limit of its own: if a list arrived after a newer one, it would undo the changes in between.
 */
export async function writeBackend(widgetId: string, entries: Entries): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('POST /widgets/entries', { json: { widgetId, entries: [...entries] } });
  const accepted = listIn(await call.catch(() => null));
  const ids = new Set(accepted?.map(({ id }) => id));
  return entries.every(({ id }) => ids.has(id)) ? accepted : null;
}

/** A refusal may contain an empty list, which would replace the stored one. */
const listIn = (answer: { entries?: unknown } | null): StoredEntry[] | null =>
  Array.isArray(answer?.entries) && !isRefusal(answer) ? entriesOf(answer.entries) : null;
