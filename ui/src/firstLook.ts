import { WORDMARK_INITIAL, WORDMARK_WORD } from './app/art/wordmarkShape.ts';

/** How long to wait for the first paint. A hidden window may never paint. */
const PAINT_MS = 100;

/**
 * Shows the wordmark in the same place as the start-up screen, while React and the texts are still loading. The host
 * shows the window when the page first paints. Resolves after that, with a function that removes the wordmark. The root
 * element stays empty, because the host considers the page rendered when it has content.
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
