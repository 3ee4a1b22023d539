/** State that outlives the components that show it. */
import { useSyncExternalStore } from 'react';

/** A store as those see it who only read: one value, replaced whole, with its listeners. */
export interface Readable<T> {
  getState(): T;
  subscribe(listener: () => void): () => void;
}

export interface Store<T> extends Readable<T> {
  /** A value that is the same as before tells nobody. */
  setState(next: T): void;
}

export function createStore<T>(initial: T): Store<T> {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    getState: () => state,
    setState(next) {
      if (Object.is(next, state)) return;
      state = next;
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

/**
 * Draws a component anew whenever the store changes; with `select`, only when what it picks does. It may pick a plain
 * value or an object that the state holds, but never build a new one.
 */
export function useStore<T>(store: Readable<T>): T;
export function useStore<T, S>(store: Readable<T>, select: (state: T) => S): S;
export function useStore<T, S>(store: Readable<T>, select?: (state: T) => S): T | S {
  return useSyncExternalStore(store.subscribe, () => (select ? select(store.getState()) : store.getState()));
}

/** What follows from other stores; it tells only when its own value changes. */
export function derive<T>(sources: readonly Readable<unknown>[], getState: () => T): Readable<T> {
  return {
    getState,
    subscribe(listener) {
      let last = getState();
      const check = () => {
        const next = getState();
        if (Object.is(next, last)) return;
        last = next;
        listener();
      };
      return endAll(sources.map((source) => source.subscribe(check)));
    },
  };
}

/** Calls `effect` now and at every change, until it is ended; what a call returns is called before the next one. */
export function follow<T>(store: Readable<T>, effect: (value: T) => (() => void) | undefined): () => void {
  let end = effect(store.getState());
  const stop = store.subscribe(() => {
    end?.();
    end = effect(store.getState());
  });
  return () => {
    stop();
    end?.();
  };
}

export const endAll =
  (ends: readonly ((() => void) | undefined)[]): (() => void) =>
  () => {
    for (const end of ends) end?.();
  };
