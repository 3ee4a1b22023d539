import type { Subscribe, Unsubscribe } from './types.ts';

interface Signal<P = void> {
  subscribe: Subscribe<P>;
  raise(payload: P): void;
}

export function createSignal<P = void>(): Signal<P> {
  const listeners = new Set<(payload: P) => void>();
  return {
    subscribe(listener) {
      // The wrapper allows the same function to subscribe more than once.
      const entry = (payload: P) => listener(payload);
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    raise(payload) {
      for (const listener of [...listeners]) listener(payload);
    },
  };
}

/** Signals by name, created on first use. */
export interface Events<M> {
  on<E extends keyof M>(event: E, listener: (payload: M[E]) => void): Unsubscribe;
  raise<E extends keyof M>(event: E, payload: M[E]): void;
}

export function createEvents<M>(): Events<M> {
  const signals: { [E in keyof M]?: Signal<M[E]> } = {};
  const signal = <E extends keyof M>(event: E): Signal<M[E]> => {
    signals[event] ??= createSignal<M[E]>();
    return signals[event];
  };
  return {
    on: (event, listener) => signal(event).subscribe(listener),
    raise: (event, payload) => signal(event).raise(payload),
  };
}
