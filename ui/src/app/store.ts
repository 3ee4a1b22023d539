/** Stores for state outside of components. */
import { useSyncExternalStore } from 'react';

/** The part of a store for reading. */
export interface Readable<T> {
  getState(): T;
  subscribe(listener: () => void): () => void;
}

export interface Store<T> extends Readable<T> {
  /** Replaces the whole value. Listeners are only called if it is a different one. */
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
 * Re-renders a component when the store changes or, with `select`, only when the selected part changes.
 * `select` must not create new objects, because they would count as changes.
 */
export function useStore<T>(store: Readable<T>): T;
export function useStore<T, S>(store: Readable<T>, select: (state: T) => S): S;
export function useStore<T, S>(store: Readable<T>, select?: (state: T) => S): T | S {
  return useSyncExternalStore(store.subscribe, () => (select ? select(store.getState()) : store.getState()));
}

/** A value that is calculated from other stores. Listeners are only called when it changes. */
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

/** Calls `effect` now and after every change. Like in React, it can return a function that cleans up. */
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
