import { useSyncExternalStore } from 'react';

export const isDocumentVisible = (): boolean => document.visibilityState !== 'hidden';

export function subscribeToVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}

/** Lets animations and polls pause while the window is hidden. */
export const useDocumentVisible = (): boolean => useSyncExternalStore(subscribeToVisibility, isDocumentVisible);

/** Sets `data-window-hidden` on the root element, so that the stylesheet can pause all animations. */
export function installWindowHiddenAttribute(): () => void {
  const update = () => void document.documentElement.toggleAttribute('data-window-hidden', !isDocumentVisible());
  update();
  return subscribeToVisibility(update);
}
