/** The page's web storage. A storage that fails reads as unset and drops what is written. */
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

/** Kept for good. */
export const localStore = guarded(() => globalThis.localStorage);
/** Kept until the client ends. */
export const sessionStore = guarded(() => globalThis.sessionStorage);

/** The stored JSON value; null when it is unset or no JSON. */
export function readJson(storage: KeyValueStorage, key: string): unknown {
  try {
    return JSON.parse(storage.read(key) ?? 'null');
  } catch {
    return null;
  }
}
