/**
 * What is being written in a tool, stored in the page's storage at every change: a window may close at any time, and the
 * text is there again when the tool is next opened in the same place.
 */
import { decryptLocally, encryptLocally, type WidgetSecretRecord } from '../toolSecrets.ts';
import { readWidgetValue, removeWidgetValue, writeWidgetValue } from '../toolValues.ts';

export interface Draft<T> {
  /** Null when there is none, or none that opens. */
  read(): Promise<T | null>;
  keep(value: T): void;
  forget(): void;
}

export function createDraft<T>(widgetId: string, place: 'app' | 'window'): Draft<T> {
  const key = `draft.${place}`;
  let latest: T | null = null;
  let isStoring = false;

  async function storeLatest(): Promise<void> {
    if (isStoring) return;
    isStoring = true;
    try {
      for (let stored: T | null = null; latest && latest !== stored; ) {
        stored = latest;
        const record = await encryptLocally(widgetId, JSON.stringify(stored));
        if (latest) writeWidgetValue(widgetId, key, record);
      }
    } catch {
      // The text still stands in its form.
    }
    isStoring = false;
  }

  return {
    async read() {
      const record = readWidgetValue(widgetId, key) as WidgetSecretRecord | undefined;
      try {
        return record ? (JSON.parse(await decryptLocally(widgetId, record)) as T) : null;
      } catch {
        return null;
      }
    },
    keep(value) {
      latest = value;
      void storeLatest();
    },
    forget() {
      latest = null;
      removeWidgetValue(widgetId, key);
    },
  };
}
