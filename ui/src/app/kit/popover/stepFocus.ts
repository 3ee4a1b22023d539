import type { KeyboardEvent } from 'react';

/** The up and down arrows move the focus among the items of a menu, round and round. */
export function stepFocus(event: KeyboardEvent, menu: Element | null): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const items = [...(menu?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
  if (!step || items.length === 0) return;
  event.preventDefault();
  const at = items.indexOf(document.activeElement as HTMLElement);
  // From outside the items, up leads to the last one.
  items.at((Math.max(at, step < 0 ? 0 : -1) + step) % items.length)?.focus();
}
