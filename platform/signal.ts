import type { Subscribe } from './types.ts';

export interface Signal<P = void> {
  subscribe: Subscribe<P>;
  raise(payload: P): void;
}

export function createSignal<P = void>(): Signal<P> {
  const listeners = new Set<(payload: P) => void>();
  return {
    subscribe(listener) {
      // A wrapper of its own lets one function listen twice and each end by itself.
      const entry = (payload: P) => listener(payload);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    raise(payload) {
      for (const listener of [...listeners]) listener(payload);
    },
  };
}
