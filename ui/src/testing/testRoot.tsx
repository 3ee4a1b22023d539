/** The main window around a component under test. */
import { type RenderResult, render } from '@testing-library/react';
import type { ReactElement } from 'react';
import type { Clock } from '../app/clock.ts';
import { createRoot, type Root } from '../app/root/root.ts';
import { createStore, type Readable, type Store } from '../app/store.ts';
import { RootContext } from '../app/useRoot.ts';
import { createFakeClock } from './fakeClock.ts';

/** A root that has not started: nothing is asked or heard, and the test may put its own parts in place. */
export const createTestRoot = (clock: Clock = createFakeClock()): Root => createRoot(clock);

/** A part of the root as it stands in the state that the test gives it, and may change later by `setState`. */
export const inState = <S, R extends Readable<S>>(part: R & Readable<S>, changes: Partial<S>): R & Store<S> => ({
  ...part,
  ...createStore({ ...part.getState(), ...changes }),
});

export const renderIn = (root: Root, element: ReactElement): RenderResult =>
  render(element, { wrapper: ({ children }) => <RootContext value={root}>{children}</RootContext> });
