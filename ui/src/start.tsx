import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { App } from './app/App.tsx';
import { startLanguages } from './app/i18n.ts';
import { keepDoubleClicksTogether } from './app/kit/doubleClick.ts';
import { installTooltips } from './app/kit/tooltip/tooltip.ts';
import { blockFileDrops } from './app/root/fileDrops.ts';
import { installWindowHiddenAttribute } from './app/visibility.ts';

/** Draws the client into the page. */
export async function start(): Promise<void> {
  installWindowHiddenAttribute();
  blockFileDrops();
  keepDoubleClicksTogether();
  installTooltips();
  await startLanguages();
  const root = createRoot(document.getElementById('root') as HTMLElement);
  // The host watches for the first thing drawn, so it is drawn before anything else gets a turn.
  flushSync(() => root.render(<App />));
}
