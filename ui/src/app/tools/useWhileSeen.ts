import { useEffect } from 'react';
import { isDocumentVisible, subscribeToVisibility } from '../visibility.ts';

/**
 * Runs `begin` while the user can see the window, and anew when they come back to it: another window or the backend
 * may have changed the same things meanwhile. What it returns ends it.
 */
export function useWhileSeen(begin: () => (() => void) | undefined): void {
  useEffect(() => {
    let end: (() => void) | undefined;
    const restart = () => {
      end?.();
      end = isDocumentVisible() ? begin() : undefined;
    };
    restart();
    const stop = subscribeToVisibility(restart);
    window.addEventListener('focus', restart);
    return () => {
      window.removeEventListener('focus', restart);
      stop();
      end?.();
    };
  }, [begin]);
}
