import type { Clock } from '../../clock.ts';
import { withinPatience } from '../../patience.ts';
import { fetchEndpointRecord } from '../../requests.ts';
import { entriesOf } from './keptChanges.ts';
import type { Entries, StoredEntry } from './storedEntry.ts';

/** The list that the backend has; null when it does not say. */
export async function readBackend(widgetId: string, clock: Clock): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('GET /widgets/entries', { query: { widgetId } });
  const answer = await withinPatience(call, clock).catch(() => null);
  return Array.isArray(answer?.entries) ? entriesOf(answer.entries) : null;
}

/**
 * The list that the backend has now; null when it did not take all of this one. Waits as long as the backend may take:
 * a list that arrived after a newer one would undo it.
 */
export async function writeBackend(widgetId: string, entries: Entries): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('POST /widgets/entries', { json: { widgetId, entries: [...entries] } });
  const answer = await call.catch(() => null);
  if (!answer) return null;
  const taken = Array.isArray(answer.entries) ? entriesOf(answer.entries) : [...entries];
  const ids = new Set(taken.map(({ id }) => id));
  return entries.every(({ id }) => ids.has(id)) ? taken : null;
}
