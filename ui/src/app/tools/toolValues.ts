/**
 * What tools keep in the page's web storage. All windows of the client share it, and it outlives a restart. Unlike
 * `storage.ts`, it tells who writes when the storage refuses.
 */
export const widgetStorageKey = (widgetId: string, key: string): string => `vxr.widget.${widgetId}.${key}`;

/** The fallback when nothing is stored, or nothing that can be read. */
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

/** Everything that the tool keeps there. A storage that fails keeps it. */
export function removeWidgetValues(widgetId: string): void {
  try {
    const prefix = widgetStorageKey(widgetId, '');
    for (const key of Object.keys(globalThis.localStorage)) {
      if (key.startsWith(prefix)) globalThis.localStorage.removeItem(key);
    }
  } catch {
    // What cannot be reached cannot be read either.
  }
}
