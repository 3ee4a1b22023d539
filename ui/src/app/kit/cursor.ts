/** Where the text cursor goes by itself in a form. */
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

const TEXT_FIELD = ':is(input, textarea):not([disabled])';
/** A search field is no form: it waits until somebody wants it. */
const FORM_FIELD = `:is(.tk-field, .outlined-field) ${TEXT_FIELD}`;

export const firstFormField = (view: Element): HTMLElement | null => view.querySelector(FORM_FIELD);

/** A field that turns out wrong gets the cursor back from the button that was pressed, but not from another field. */
export function useCursorWhenWrong(field: RefObject<Element | null>, wrong: boolean): void {
  useEffect(() => {
    const focused = document.activeElement;
    if (!wrong || (focused && !focused.matches('body, button'))) return;
    field.current?.querySelector<HTMLElement>(TEXT_FIELD)?.focus();
  }, [field, wrong]);
}

/**
 * Fields and buttons that are disabled while their form is at work lose the focus; afterwards it is back. What is seen
 * stays: it may be an error that has just come into view.
 */
export function useFocusAfterWork(busy: boolean): void {
  const before = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (busy) before.current = document.activeElement;
    else if (document.activeElement === document.body && before.current instanceof HTMLElement)
      before.current.focus({ preventScroll: true });
  }, [busy]);
}
