import { WORDMARK_INITIAL, WORDMARK_WORD } from './app/art/wordmarkShape.ts';

/** A window that nobody can see may never paint. */
const PAINT_MS = 100;

/**
 * Shows the wordmark where the start-up screen is about to have it, and resolves once it is painted, with a
 * function that takes it away. The host opens the window with its first paint, and React and the texts take longer
 * than this. The root element stays empty: by it the host knows whether the client has drawn.
 */
export async function showFirstLook(): Promise<() => void> {
  const look = document.createElement('div');
  look.className = 'loading-screen first-look';
  look.innerHTML = `
    <svg class="brand-logo loading-screen__wordmark" viewBox="0 0 102 21">
      <path class="brand-logo__initial" d="${WORDMARK_INITIAL}" />
      <path class="brand-logo__word" d="${WORDMARK_WORD}" />
    </svg>
    <div class="loading-screen__shield"></div>
    <div class="loading-screen__text"><h1 class="loading-screen__title">&nbsp;</h1><p>&nbsp;</p></div>`;
  document.body.append(look);
  await new Promise((resolve) => {
    new PerformanceObserver((list) => {
      if (list.getEntriesByName('first-contentful-paint').length > 0) resolve(undefined);
    }).observe({ type: 'paint', buffered: true });
    setTimeout(resolve, PAINT_MS);
  });
  return () => look.remove();
}
