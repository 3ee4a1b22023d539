/** Keeps what is under way in the page's storage. Transfers continue when the page reloads or gets a new window. */
import { localStore, readJson } from '../storage.ts';

interface KeptState<T> {
  /** Null if nothing was under way. */
  read(): T | null;
  write(state: T | null): void;
}

export function keptState<T>(name: 'upload' | 'sent' | 'received'): KeptState<T> {
  const key = `orvex.files.${name}.v1`;
  return {
    read: () => readJson(localStore, key) as T | null,
    write: (state) => (state ? localStore.write(key, JSON.stringify(state)) : localStore.remove(key)),
  };
}
