import { useEffect, useEffectEvent } from 'react';
import { MODAL } from '../kit/dialog/overlays.ts';

/** The digit that is pressed with Ctrl, in any keyboard layout. */
function shortcutDigit(event: KeyboardEvent): number | null {
  const { ctrlKey, altKey, shiftKey, metaKey, code } = event;
  if (!ctrlKey || altKey || shiftKey || metaKey) return null;
  const digit = /^(?:Digit|Numpad)([1-9])$/.exec(code)?.[1];
  return digit ? Number(digit) : null;
}

/** Ctrl+1 selects the first item, and so on, unless a dialog is open. */
export function useDigitShortcuts<Item>(items: readonly Item[], onSelect: (item: Item) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const digit = shortcutDigit(event);
    const item = digit && items[digit - 1];
    if (!item || event.isComposing || event.defaultPrevented || document.querySelector(MODAL)) return;
    event.preventDefault();
    onSelect(item);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    // Not on the window: the script of `platform/` there has already prevented the browser's own shortcuts.
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, []);
}
