/**
 * What is being written in a tool, sealed in the page's storage at every change: a window may close at any time, and the
 * text is there again when the tool is next opened in the same place.
 */
import { openLocally, sealLocally, type WidgetSecretRecord } from '../toolSecrets.ts';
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
  let isSealing = false;

  async function sealLatest(): Promise<void> {
    if (isSealing) return;
    isSealing = true;
    try {
      for (let sealed: T | null = null; latest && latest !== sealed; ) {
        sealed = latest;
        const record = await sealLocally(widgetId, JSON.stringify(sealed));
        if (latest) writeWidgetValue(widgetId, key, record);
      }
    } catch {
      // The text still stands in its form.
    }
    isSealing = false;
  }

  return {
    async read() {
      const record = readWidgetValue(widgetId, key) as WidgetSecretRecord | undefined;
      try {
        return record ? (JSON.parse(await openLocally(widgetId, record)) as T) : null;
      } catch {
        return null;
      }
    },
    keep(value) {
      latest = value;
      void sealLatest();
    },
    forget() {
      latest = null;
      removeWidgetValue(widgetId, key);
    },
  };
}
