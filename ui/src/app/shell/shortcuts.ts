import { useEffect, useEffectEvent } from 'react';

/** From 1 to 9 for Ctrl and a digit key, whatever the keyboard's layout types with it. */
function shortcutDigit(event: KeyboardEvent): number | null {
  const { ctrlKey, altKey, shiftKey, metaKey, code } = event;
  if (!ctrlKey || altKey || shiftKey || metaKey) return null;
  const digit = /^(?:Digit|Numpad)([1-9])$/.exec(code)?.[1];
  return digit ? Number(digit) : null;
}

const MODAL = '[aria-modal="true"], .settings-page__modal-layer';

/** Ctrl and n picks the n-th item, unless something modal is open anywhere on the page. */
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
    // At the window itself, the platform has already claimed every key that the browser would act on.
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, []);
}
