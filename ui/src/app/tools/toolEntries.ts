import { fetchEndpointRecord } from '../requests.ts';
import { localStore, readJson } from '../storage.ts';

/** What a tool keeps, as the backend has it; the list in the page's storage when it cannot answer. Never fails. */
export async function loadWidgetEntries(toolId: string): Promise<unknown[]> {
  const fallbackKey = `vxr.widget.${toolId}.entries`;
  const answer = await fetchEndpointRecord('GET /widgets/entries', { query: { widgetId: toolId } }).catch(() => null);
  const entries = answer?.entries;
  if (!Array.isArray(entries)) {
    const kept = readJson(localStore, fallbackKey);
    return Array.isArray(kept) ? kept : [];
  }
  localStore.remove(fallbackKey);
  return entries;
}
