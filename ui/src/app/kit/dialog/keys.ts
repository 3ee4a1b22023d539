/** The keys that close or confirm a dialog. */
import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isModalOverlayOpen } from './overlays.ts';

/** The callbacks of all open layers. Escape calls the last one, which belongs to the topmost layer. */
const escapeCallbacks: (() => void)[] = [];

function onEscape(event: KeyboardEvent): void {
  const close = escapeCallbacks.at(-1);
  if (event.key !== 'Escape' || event.defaultPrevented || !close) return;
  event.preventDefault();
  close();
}

export function useEscapeKey(callback: () => void, enabled = true): void {
  const close = useEffectEvent(callback);
  useEffect(() => {
    if (!enabled) return;
    const entry = () => close();
    escapeCallbacks.push(entry);
    window.addEventListener('keydown', onEscape);
    return () => {
      escapeCallbacks.splice(escapeCallbacks.indexOf(entry), 1);
      if (escapeCallbacks.length === 0) window.removeEventListener('keydown', onEscape);
    };
  }, [enabled]);
}

const OWN_ACTIVATION = 'button, a, [role="button"]';

/** Enter runs the layer's main action, unless a control in it has the focus or a dialog is open above it. */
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

/** Listens to all keys that are pressed in the window. */
export function useKeyDown(active: boolean, callback: (event: KeyboardEvent) => void): void {
  const onKeyDown = useEffectEvent(callback);
  useEffect(() => {
    if (!active) return;
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [active]);
}
