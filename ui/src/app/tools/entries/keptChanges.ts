/** The copy of a tool's list in the page's storage, which stands in while the backend has not taken it. */
import { asRecord } from '../../requests.ts';
import { readWidgetValue, removeWidgetValue, writeWidgetValue } from '../toolValues.ts';
import type { ChangedList, StoredEntry } from './mergeEntries.ts';

/** The whole list as it should be. It may stand alone: earlier versions kept nothing else. */
const ENTRIES = 'entries';
/** What the merge needs beside it. */
const SINCE = 'since';

export function readChanges(widgetId: string): ChangedList | null {
  const entries = readWidgetValue(widgetId, ENTRIES);
  if (!Array.isArray(entries)) return null;
  const { base, removed } = asRecord(readWidgetValue(widgetId, SINCE)) ?? {};
  return {
    entries: entriesOf(entries),
    base: entriesOf(base),
    removed: Array.isArray(removed) ? (removed as ChangedList['removed']) : [],
  };
}

export function keepChanges(widgetId: string, { entries, base, removed }: ChangedList): void {
  // In this order: alone, what stands beside the list means nothing.
  writeWidgetValue(widgetId, SINCE, { base, removed });
  writeWidgetValue(widgetId, ENTRIES, entries);
}

export function forgetChanges(widgetId: string): void {
  removeWidgetValue(widgetId, ENTRIES);
  removeWidgetValue(widgetId, SINCE);
}

export const entriesOf = (value: unknown): StoredEntry[] =>
  Array.isArray(value) ? value.filter((one): one is StoredEntry => asRecord(one) !== null) : [];
