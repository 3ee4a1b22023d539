import { prefersReducedMotion } from './media.ts';

/** Use it as the `ref` of a message, such as an error, to scroll to the message when it appears. */
export const comeIntoView = (element: HTMLElement | null): void =>
  element?.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
