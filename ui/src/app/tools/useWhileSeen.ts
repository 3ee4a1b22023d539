import { useEffect } from 'react';
import { isDocumentVisible, subscribeToVisibility } from '../visibility.ts';

/**
 * Calls `begin` while the window is visible, and again whenever the user returns to it, because other windows or the
 * backend may have changed the data. The function that `begin` returns ends the work.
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
