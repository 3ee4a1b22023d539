import type { Clock } from '../../clock.ts';
import { withinPatience } from '../../patience.ts';
import { fetchEndpointRecord } from '../../requests.ts';
import { entriesOf } from './keptChanges.ts';
import type { Entries, StoredEntry } from './storedEntry.ts';

/** Reads the backend's list. Null if it does not answer. */
export async function readBackend(widgetId: string, clock: Clock): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('GET /widgets/entries', { query: { widgetId } });
  const answer = await withinPatience(call, clock).catch(() => null);
  return Array.isArray(answer?.entries) ? entriesOf(answer.entries) : null;
}

/**
 * Replaces the backend's list and returns the new one. Null if the backend did not accept all entries. This has no time
 * limit of its own: if a list arrived after a newer one, it would undo the changes in between.
 */
export async function writeBackend(widgetId: string, entries: Entries): Promise<StoredEntry[] | null> {
  const call = fetchEndpointRecord('POST /widgets/entries', { json: { widgetId, entries: [...entries] } });
  const answer = await call.catch(() => null);
  if (!answer) return null;
  const accepted = Array.isArray(answer.entries) ? entriesOf(answer.entries) : [...entries];
  const ids = new Set(accepted.map(({ id }) => id));
  return entries.every(({ id }) => ids.has(id)) ? accepted : null;
}
