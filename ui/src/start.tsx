import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { App } from './app/App.tsx';
import { startLanguages } from './app/i18n.ts';
import { blockStrayDoubleClicks } from './app/kit/doubleClick.ts';
import { keepSelectAllInFields } from './app/kit/selectAll.ts';
import { installTooltips } from './app/kit/tooltip/tooltip.ts';
import { blockFileDrops } from './app/root/fileDrops.ts';
import { installWindowHiddenAttribute } from './app/visibility.ts';

/** Renders the client into the page. */
export async function start(): Promise<void> {
  installWindowHiddenAttribute();
  blockFileDrops();
  blockStrayDoubleClicks();
  keepSelectAllInFields();
  installTooltips();
  await startLanguages();
  const root = createRoot(document.getElementById('root') as HTMLElement);
  // The host waits until the root has content, so the first rendering must not be delayed by anything else.
  flushSync(() => root.render(<App />));
}
