import type { Store } from './store.ts';

/** One record of a store that holds several, for the module that looks after it. */
export interface Slice<T> {
  get(): T;
  change(changes: Partial<T>): void;
}

export const sliceOf = <S, K extends keyof S>(store: Store<S>, key: K): Slice<S[K]> => ({
  get: () => store.getState()[key],
  change(changes) {
    const state = store.getState();
    store.setState({ ...state, [key]: { ...state[key], ...changes } });
  },
});
