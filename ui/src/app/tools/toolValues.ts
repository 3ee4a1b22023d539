/**
 * Stores values of tools in the page's web storage, which all windows share and which survives a restart. Unlike with
 * `storage.ts`, writing throws an error if the storage is full.
 */
export const widgetStorageKey = (widgetId: string, key: string): string => `vxr.widget.${widgetId}.${key}`;

/** Returns the fallback if there is no readable value. */
export function readWidgetValue(widgetId: string, key: string, fallback?: unknown): unknown {
  try {
    const text = globalThis.localStorage.getItem(widgetStorageKey(widgetId, key));
    return text ? JSON.parse(text) : fallback;
  } catch {
    return fallback;
  }
}

export function writeWidgetValue(widgetId: string, key: string, value: unknown): void {
  globalThis.localStorage?.setItem(widgetStorageKey(widgetId, key), JSON.stringify(value));
}

export function removeWidgetValue(widgetId: string, key: string): void {
  globalThis.localStorage?.removeItem(widgetStorageKey(widgetId, key));
}

/** Removes all values of the tool. */
export function removeWidgetValues(widgetId: string): void {
  try {
    const prefix = widgetStorageKey(widgetId, '');
    for (const key of Object.keys(globalThis.localStorage)) {
      if (key.startsWith(prefix)) globalThis.localStorage.removeItem(key);
    }
  } catch {
    // Without access to the storage, nobody can read the values either.
  }
}
