/** The copy of a tool's list in the page's storage, which stands in while the backend has not taken it. */
import { asRecord } from '../../requests.ts';
import { readWidgetValue, removeWidgetValue, writeWidgetValue } from '../toolValues.ts';
import type { Changes } from './changes.ts';
import type { Entries, StoredEntry } from './storedEntry.ts';

/** The whole list as it should be, for as long as nobody else can give one. */
const ENTRIES = 'entries';
/** What was changed in it. Earlier versions did not keep that. */
export const CHANGES = 'changes';

export function readChanges(widgetId: string): { entries: Entries | null; changes: Changes } {
  const [entries, changes] = [readWidgetValue(widgetId, ENTRIES), readWidgetValue(widgetId, CHANGES)];
  return {
    entries: Array.isArray(entries) ? entriesOf(entries) : null,
    changes: Array.isArray(changes) ? new Map(changes) : unknownChanges(entriesOf(entries)),
  };
}

/** Nobody knows how the entries were before, so the newer version of each counts. */
const unknownChanges = (entries: Entries): Changes =>
  new Map(entries.map((entry) => [entry.id ?? '', { entry, before: {} }]));

/** Throws when there is no room for the changes. They go before the list, which others can give as well. */
export function keepChanges(widgetId: string, entries: Entries, changes: Changes): void {
  removeWidgetValue(widgetId, ENTRIES);
  writeWidgetValue(widgetId, CHANGES, [...changes]);
  try {
    writeWidgetValue(widgetId, ENTRIES, entries);
  } catch {
    // Thousands of entries are too many.
  }
}

export function forgetChanges(widgetId: string): void {
  removeWidgetValue(widgetId, ENTRIES);
  removeWidgetValue(widgetId, CHANGES);
}

export const entriesOf = (value: unknown): StoredEntry[] =>
  Array.isArray(value) ? value.filter((one): one is StoredEntry => asRecord(one) !== null) : [];
