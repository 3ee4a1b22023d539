import type { ScaledBrowser } from './browser.ts';
import { layBridge, type openWindow } from './openWindow.ts';
import { followPage } from './page/page.ts';
import type { Rect, WindowOptions } from './types.ts';
import type { XWindow } from './x11/window.ts';

export const UNSEEN = {
  bounds: { width: 320, height: 240 },
  show: 'never',
  bridge: true,
} satisfies Partial<WindowOptions>;

/**
 * Has the browser answer its own question which screen to capture: by the primary display, in its English name, for one
 * that it does not know it waits for for ever. On a Wayland desktop the question goes on to the desktop.
 */
export function sourceSwitch(isWayland: boolean, displays: number): string {
  if (isWayland) return '--use-fake-ui-for-media-stream';
  return `--auto-select-desktop-capture-source=${displays > 1 ? 'Screen 1' : 'Entire screen'}`;
}

/** A window that was never shown may not capture the screen; a browser without windows may. */
export const openScreenReader =
  (browsers: ScaledBrowser, source: string): typeof openWindow =>
  async (desktop, options, { events, link, allowClose, ended }) => {
    const started = browsers.unseen([source]);
    started.catch(ended);
    const { devTools, ...browser } = await started;
    void browser.ended.then(ended);
    const { targetId } = await devTools.browser.send('Target.createTarget', { url: 'about:blank' });
    const { sessionId } = await devTools.browser.send('Target.attachToTarget', { targetId, flatten: true });
    const session = devTools.session(sessionId);
    const page = followPage(session, targetId, events, {
      allowNavigation: () => false,
      allowClose,
      newWindow: () => {},
      isOwn: true,
      idlePage: 'about:blank',
      begunPage: undefined,
    });
    layBridge(session, targetId, desktop, link, false);
    await session.send('Runtime.evaluate', { expression: '0' });
    page.navigate(options.url);
    return { page, xWindow: nowhere(options), paintBackground: () => {}, close: () => void browser.close() };
  };

/** The place on the display of what has none. */
function nowhere({ bounds: size }: WindowOptions): XWindow {
  const bounds: Rect = { x: 0, y: 0, ...size };
  const nothing = () => {};
  const never = () => nothing;
  return {
    id: 0,
    bounds,
    minimized: false,
    show: nothing,
    hide: nothing,
    minimize: nothing,
    focus: nothing,
    setBounds: async () => bounds,
    setBackgroundColor: nothing,
    setIcon: nothing,
    setShape: async () => {},
    onMoved: never,
    onResized: never,
    onMinimized: never,
  };
}
