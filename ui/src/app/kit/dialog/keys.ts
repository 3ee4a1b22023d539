/** The keys that close or confirm a dialog. */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isModalOverlayOpen } from './overlays.ts';

/** Those who wait for Escape; the one that came last, and so stands on top, gets it. */
const waiting: (() => void)[] = [];

function onEscape(event: KeyboardEvent): void {
  const close = waiting.at(-1);
  if (event.key !== 'Escape' || event.defaultPrevented || !close) return;
  event.preventDefault();
  close();
}

export function useEscapeKey(callback: () => void, enabled = true): void {
  const close = useEffectEvent(callback);
  useEffect(() => {
    if (!enabled) return;
    const entry = () => close();
    waiting.push(entry);
    window.addEventListener('keydown', onEscape);
    return () => {
      waiting.splice(waiting.indexOf(entry), 1);
      if (waiting.length === 0) window.removeEventListener('keydown', onEscape);
    };
  }, [enabled]);
}

const OWN_ACTIVATION = 'button, a, [role="button"]';

/** Enter runs the layer's main action, unless a control in it has the focus or a dialog stands above it. */
export function useDialogEnterKey(container: RefObject<HTMLElement | null>, active: boolean, action: () => void): void {
  useKeyDown(active, (event) => {
    if (event.key !== 'Enter' || event.defaultPrevented || event.isComposing) return;
    if (event.altKey || event.ctrlKey || event.metaKey || isModalOverlayOpen()) return;
    const control = document.activeElement?.closest(OWN_ACTIVATION);
    if (control && container.current?.contains(control)) return;
    event.preventDefault();
    action();
  });
}

/** Hears every key that is pressed in the window. */
export function useKeyDown(active: boolean, callback: (event: KeyboardEvent) => void): void {
  const onKeyDown = useEffectEvent(callback);
  useEffect(() => {
    if (!active) return;
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [active]);
}
