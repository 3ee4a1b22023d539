/**
 * As the `ref` of what follows a control that is gone: the keyboard goes on there, and not from the page's beginning.
 * What has the focus then is the page, or a part of it that starts the keyboard off.
 */
export const focusWhenLost = (element: HTMLElement | null): void => {
  if (element && document.activeElement?.contains(element)) element.focus({ preventScroll: true });
};
