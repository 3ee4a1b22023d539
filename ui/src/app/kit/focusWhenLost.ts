import { startAt } from './dialog/focus.ts';

/**
 * Use it as the `ref` of the element that replaces a removed control. It gets the focus that the control had, so that
 * the next Tab does not start at the beginning of the page. After the removal, the focus is on the page or on a part of
 * it that contains the new element.
 */
export const focusWhenLost = (element: HTMLElement | null): void => {
  if (element && document.activeElement?.contains(element)) startAt(element);
};
