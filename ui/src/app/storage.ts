/** The web storage of the page. Errors are ignored: values are then missing or not saved. */
export interface KeyValueStorage {
  read(key: string): string | null;
  write(key: string, value: string): void;
  remove(key: string): void;
}

function guarded(area: () => Storage): KeyValueStorage {
  const attempt = <T>(work: (storage: Storage) => T): T | null => {
    try {
      return work(area());
    } catch {
      return null;
    }
  };
  return {
    read: (key) => attempt((storage) => storage.getItem(key)),
    write: (key, value) => void attempt((storage) => storage.setItem(key, value)),
    remove: (key) => void attempt((storage) => storage.removeItem(key)),
  };
}

/** Permanent. */
export const localStore = guarded(() => globalThis.localStorage);
/** Deleted when the client quits. */
export const sessionStore = guarded(() => globalThis.sessionStorage);

/** The stored JSON value, or null if it is missing or invalid. */
export function readJson(storage: KeyValueStorage, key: string): unknown {
  try {
    return JSON.parse(storage.read(key) ?? 'null');
  } catch {
    return null;
  }
}
