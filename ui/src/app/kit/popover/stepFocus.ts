import type { KeyboardEvent } from 'react';

/** Moves the focus through the items of a menu with the up and down arrows. After the last item follows the first. */
export function stepFocus(event: KeyboardEvent, menu: Element | null): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const items = [...(menu?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
  if (!step || items.length === 0) return;
  event.preventDefault();
  const at = items.indexOf(document.activeElement as HTMLElement);
  // If no item has the focus yet, the up arrow moves it to the last one.
  items.at((Math.max(at, step < 0 ? 0 : -1) + step) % items.length)?.focus();
}
