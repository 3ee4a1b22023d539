import { type ReactNode, Suspense, useDeferredValue } from 'react';

interface LoadedPartProps {
  when?: boolean;
  /** Stands there until the part can be drawn. */
  meanwhile?: ReactNode;
  /** Of components made by `lazy`. */
  children: ReactNode;
}

/**
 * A part of the window whose code is loaded when it is first shown. It appears as soon as it is there: React keeps
 * a fallback on the screen for 300 ms, so this shows none.
 */
export function LoadedPart({ when = true, meanwhile, children }: LoadedPartProps) {
  const shows = useDeferredValue(when, false);
  return <Suspense>{shows ? children : meanwhile}</Suspense>;
}
