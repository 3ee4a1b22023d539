import type { ToolEntryCalls } from '../../contract/endpoints/toolEntries.ts';
import type { Routes } from './feature.ts';

/** By the tool's id. */
export const stored = (): Record<string, unknown[]> => ({});

export const routes: Routes<ToolEntryCalls> = {
  'GET /widgets/entries': ({ store }, { query }) => ({ entries: store.toolEntries[query.widgetId] ?? [] }),
  'POST /widgets/entries'({ store }, { json: { widgetId, entries } }) {
    store.toolEntries[widgetId] = entries;
    return { entries };
  },
  'DELETE /widgets/entries'({ store }, { json }) {
    delete store.toolEntries[json.widgetId];
    return { entries: [] };
  },
};
