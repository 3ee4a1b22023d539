import type { KeyboardEvent } from 'react';

/** The up and down arrows move the focus among the items of a menu, round and round. */
export function stepFocus(event: KeyboardEvent, menu: Element | null): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const items = [...(menu?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
  if (!step || items.length === 0) return;
  event.preventDefault();
  items.at((items.indexOf(document.activeElement as HTMLElement) + step) % items.length)?.focus();
}
