import { useSyncExternalStore } from 'react';

export const isDocumentVisible = (): boolean => document.visibilityState !== 'hidden';

export function subscribeToVisibility(listener: () => void): () => void {
  document.addEventListener('visibilitychange', listener);
  return () => document.removeEventListener('visibilitychange', listener);
}

/** For whatever moves or polls: it pauses while nobody can see it. */
export const useDocumentVisible = (): boolean => useSyncExternalStore(subscribeToVisibility, isDocumentVisible);

/** Keeps `data-window-hidden` on the root element, by which the stylesheet pauses every animation. */
export function installWindowHiddenAttribute(): () => void {
  const update = () => void document.documentElement.toggleAttribute('data-window-hidden', !isDocumentVisible());
  update();
  return subscribeToVisibility(update);
}
