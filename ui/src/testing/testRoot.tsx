/** Renders components with the state of the main window. */
import { type RenderResult, render } from '@testing-library/react';
import type { ReactElement } from 'react';
import type { Clock } from '../app/clock.ts';
import { createRoot, type Root } from '../app/root/root.ts';
import { createStore, type Readable, type Store } from '../app/store.ts';
import { RootContext } from '../app/useRoot.ts';
import { createFakeClock } from './fakeClock.ts';

/** A root that is not started, so it sends no requests and has no listeners. Tests can replace its parts. */
export const createTestRoot = (clock: Clock = createFakeClock()): Root => createRoot(clock);

/** A part of the root with a given state, which the test can change with `setState`. */
export const inState = <S, R extends Readable<S>>(part: R & Readable<S>, changes: Partial<S>): R & Store<S> => ({
  ...part,
  ...createStore({ ...part.getState(), ...changes }),
});

export const renderIn = (root: Root, element: ReactElement): RenderResult =>
  render(element, { wrapper: ({ children }) => <RootContext value={root}>{children}</RootContext> });
