import { type Call, textOf, type World } from './world.ts';

export const readEntries = ({ store }: World, { query }: Call) => ({
  entries: store.toolEntries[query.widgetId ?? ''] ?? [],
});

export function saveEntries({ store }: World, { json }: Call) {
  const entries = Array.isArray(json.entries) ? json.entries : [];
  store.toolEntries[textOf(json.widgetId)] = entries;
  return { entries };
}

export function deleteEntries({ store }: World, { json }: Call) {
  delete store.toolEntries[textOf(json.widgetId)];
  return { entries: [] };
}
