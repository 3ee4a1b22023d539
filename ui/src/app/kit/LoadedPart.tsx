import { type ReactNode, Suspense, useDeferredValue } from 'react';

interface LoadedPartProps {
  when?: boolean;
  /** Shown until the part is loaded. */
  meanwhile?: ReactNode;
  /** Components created with `lazy`. */
  children: ReactNode;
}

/**
 * A part of the window whose code is loaded when it is first shown. `meanwhile` is not the fallback of `Suspense`,
 * because React shows a fallback for at least 300 ms, even if the code is loaded earlier.
 */
export function LoadedPart({ when = true, meanwhile, children }: LoadedPartProps) {
  const shows = useDeferredValue(when, false);
  return <Suspense>{shows ? children : meanwhile}</Suspense>;
}
