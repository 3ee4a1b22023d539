import { prefersReducedMotion } from './media.ts';

/** As the `ref` of an answer, such as an error: one that appears outside of what is seen would be none at all. */
export const comeIntoView = (element: HTMLElement | null): void =>
  element?.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
