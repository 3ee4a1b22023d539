import { useEffect } from 'react';
import { MODAL } from './dialog/overlays.ts';
import { prefersReducedMotion } from './media.ts';
import { scrollingPage } from './scrollingPage.ts';

const PAGE_KEYS: Record<string, number> = { PageDown: 0.85, PageUp: -0.85 };

/** Page Up and Page Down also scroll the page while the focus is outside of it, as in a window that was just opened. */
export function usePageKeys(): void {
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      const part = PAGE_KEYS[event.key];
      const isPlain = !event.defaultPrevented && !event.ctrlKey && !event.altKey && !event.shiftKey;
      if (!part || !isPlain || document.querySelector(MODAL)) return;
      // Finding the page makes the browser lay it out, which would slow down typing if every key did it.
      const page = scrollingPage();
      if (!page || page.contains(document.activeElement)) return;
      page.scrollBy({ top: part * page.clientHeight, behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
    };
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, []);
}
