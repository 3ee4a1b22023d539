import type { DesktopWindow, Theme, WindowOptions } from '../../platform/types.ts';
import type { Services } from '../services.ts';

/** How long a window must have stood still before its place counts as chosen: no desktop tells the end of a drag. */
export const WINDOW_SETTLE_MS = 300;

/** A page that is gone again sooner would go on like that: it waits this long before it is loaded once more. */
const PAGE_GONE_PAUSE_MS = 10_000;

const MAIN_WINDOW_BACKGROUND = { dark: '#050A14', light: '#ECF1F5' };

/** Seen before a page's first paint, and behind a page that never loads. */
export function mainWindowBackgroundColor(theme: Theme): string {
  return theme.dark ? MAIN_WINDOW_BACKGROUND.dark : MAIN_WINDOW_BACKGROUND.light;
}

type AppWindowOptions = Omit<WindowOptions, 'url' | 'bridge' | 'backgroundColor' | 'allowNavigation' | 'onNewWindow'>;

/**
 * A window on one of the client's own pages, in the colours of the appearance. Its page has the bridge, so it
 * never leaves the client's page bundle: links to the web open in the browser.
 */
export function createAppWindow(services: Services, route: string, options: AppWindowOptions): DesktopWindow {
  const { platform } = services;
  const url = services.buildRendererAppUrl(route);
  const openLink = (link: string) => void openInBrowser(services, link);
  const window = platform.createWindow({
    ...options,
    url,
    bridge: true,
    ...(!options.transparent && { backgroundColor: mainWindowBackgroundColor(platform.theme) }),
    allowNavigation: (target) => {
      if (withoutFragment(target) === withoutFragment(url)) return true;
      openLink(target);
      return false;
    },
    onNewWindow: openLink,
  });
  if (!options.transparent) {
    const stop = platform.theme.onChange(() => window.setBackgroundColor(mainWindowBackgroundColor(platform.theme)));
    window.on('closed', stop);
  }
  reloadWhenGone(services, window);
  return window;
}

/** A page's process can end under it, often because the memory ran out. */
function reloadWhenGone({ log }: Services, window: DesktopWindow): void {
  let last = Number.NEGATIVE_INFINITY;
  window.on('page-gone', ({ reason }) => {
    log.logStartup(`the page of ${window.url} is gone (${reason})`);
    const now = performance.now();
    setTimeout(() => window.reload(), now - last > PAGE_GONE_PAUSE_MS ? 0 : PAGE_GONE_PAUSE_MS);
    last = now;
  });
}

const withoutFragment = (url: string) => url.split('#', 1)[0];

/** Hands a web address to the default browser; false, and nothing done, for any other address. */
export function openInBrowser({ platform, log }: Services, address: string): boolean {
  if (!isWebAddress(address)) return false;
  platform.shell.openExternal(address).catch((error) => log.devError('openUrlExternal failed:', error));
  return true;
}

export function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address);
}

/** Calls back once the window has stood still after a move or a change of size. */
export function whenSettled(window: DesktopWindow, listener: () => void): void {
  let timer: NodeJS.Timeout | undefined;
  const restart = () => {
    clearTimeout(timer);
    timer = setTimeout(listener, WINDOW_SETTLE_MS);
  };
  window.on('moved', restart);
  window.on('resized', restart);
  window.on('closed', () => clearTimeout(timer));
}
