import { prefersReducedMotion } from './media.ts';

/** As the `ref` of an error: one that appears outside of what is seen would be no answer at all. */
export const comeIntoView = (element: HTMLElement | null): void =>
  element?.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
