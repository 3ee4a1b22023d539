/** Where the keyboard's focus goes while a dialog is open. */
import { type RefObject, useEffect, useState } from 'react';
import { firstFormField } from '../cursor.ts';
import { isInsideOverlays, isModalOverlayOpen } from './overlays.ts';

export const FOCUSABLE_SELECTOR = [
  'button:not([disabled])',
  '[href]',
  'input:not([disabled])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join(', ');

export const focusableElements = (container: Element): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) => !element.closest('[aria-hidden="true"]'),
  );

type ElementRef = RefObject<HTMLElement | null>;

/** For a layer of the shell below the dialogs: it keeps the focus, but gives way to a dialog above it. */
export function useDialogFocusTrap(container: ElementRef, active: boolean, first?: ElementRef): void {
  useEffect(() => {
    const box = container.current;
    if (!active || !box) return;
    const before = document.activeElement;
    // The ring shows to those who use the keyboard; to all others once they do.
    const focusVisible = before?.matches(':focus-visible:not(input, textarea)') ?? false;
    const start = first?.current ?? focusableElements(box)[0];
    if (!isInsideOverlays(before)) start?.focus({ preventScroll: true, focusVisible });

    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Tab' || isInsideOverlays(document.activeElement) || isModalOverlayOpen()) return;
      keepTabInside(box, event);
    };
    document.addEventListener('keydown', onKeyDown, true);
    return () => {
      document.removeEventListener('keydown', onKeyDown, true);
      returnFocus(before, box);
      // A form that opened behind the layer has been waiting for the cursor.
      if (before === document.body) returnFocus(firstFormField(document.body), box);
    };
  }, [container, active, first]);
}

/** For a dialog in the overlay root: it takes the focus, unless something in it already has it, and gives it back. */
export function useModalFocus(card: ElementRef): void {
  // Read while rendering: once the dialog is on the page, a field of it may have the focus already.
  const [before] = useState(() => document.activeElement);
  useEffect(() => {
    const box = card.current;
    if (!box) return;
    if (!box.contains(document.activeElement)) box.focus({ preventScroll: true });

    const onKeyDown = (event: KeyboardEvent) => {
      const focused = document.activeElement;
      const isOurs = !focused || focused === document.body || box.contains(focused);
      if (event.key === 'Tab' && isOurs) keepTabInside(box, event);
    };
    document.addEventListener('keydown', onKeyDown, true);
    return () => {
      document.removeEventListener('keydown', onKeyDown, true);
      returnFocus(before, box);
    };
  }, [card, before]);
}

/** For a way back that leaves its view: what opened the view has the focus again, if it is still there. */
export function useReturningFocus(wayBack: ElementRef): void {
  const [before] = useState(() => document.activeElement);
  useEffect(() => {
    const control = wayBack.current;
    return () => {
      if (control) returnFocus(before, control);
    };
  }, [wayBack, before]);
}

function keepTabInside(box: HTMLElement, event: KeyboardEvent): void {
  const elements = focusableElements(box);
  const [first, last] = [elements[0], elements.at(-1)];
  const focused = document.activeElement;
  const isAtEdge = focused === (event.shiftKey ? first : last) || focused === box || !box.contains(focused);
  if (first && !isAtEdge) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

/** Gives the focus back, unless it has gone elsewhere meanwhile. */
export function returnFocus(before: Element | null, box: HTMLElement): void {
  const focused = document.activeElement;
  const isFree = !focused || focused === document.body || box.contains(focused);
  if (isFree && before?.isConnected && before instanceof HTMLElement) before.focus({ preventScroll: true });
}
