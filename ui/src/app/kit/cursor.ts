/** Moves the text cursor to the right field of a form automatically. */
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

const TEXT_FIELD = ':is(input, textarea):not([disabled])';
/** Does not include search fields, which never get the cursor automatically. */
const FORM_FIELD = `:is(.tk-field, .outlined-field) ${TEXT_FIELD}`;

export const firstFormField = (view: Element): HTMLElement | null => view.querySelector(FORM_FIELD);

/** Moves the cursor to a field when it becomes invalid, unless the user is in another field by then. */
export function useCursorWhenWrong(field: RefObject<Element | null>, wrong: boolean): void {
  useEffect(() => {
    const focused = document.activeElement;
    if (!wrong || (focused && !focused.matches('body, button'))) return;
    field.current?.querySelector<HTMLElement>(TEXT_FIELD)?.focus();
  }, [field, wrong]);
}

/**
 * Fields and buttons lose the focus when they are disabled because their form is busy. This returns it afterwards. It
 * does not scroll, because the page may have just scrolled to an error.
 */
export function useFocusAfterWork(busy: boolean): void {
  const before = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (busy) before.current = document.activeElement;
    else if (document.activeElement === document.body && before.current instanceof HTMLElement)
      before.current.focus({ preventScroll: true });
  }, [busy]);
}
