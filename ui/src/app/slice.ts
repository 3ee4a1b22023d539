import type { Store } from './store.ts';

/** Gives a module access to one record of a larger store. */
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
