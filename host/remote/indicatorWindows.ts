import type { DesktopWindow } from '../../platform/types.ts';
import type { Services } from '../services.ts';
import { createAppWindow } from '../windows/appWindow.ts';
import { bottom, clamp, right, sameRect } from '../windows/rects.ts';

const SIZE = { width: 360, height: 152 };
const MARGIN = 16;
/** So long the host may take to notice that it is the browser that ended, and all windows with it. */
const REOPEN_MS = 1000;
const LOOK_MS = 1000;

/** The banners that stay in sight for as long as somebody sees or steers this computer: one for each session. */
export function createIndicatorWindows(services: Services) {
  const { platform, lifecycle } = services;
  const rdpHostIndicatorWindows = new Map<string, DesktopWindow>();

  function createHostIndicatorWindow(sessionId: string, type: 'terminal' | 'screen', requester: string): void {
    if (rdpHostIndicatorWindows.has(sessionId)) return;
    const { workArea } = platform.displays.primary();
    const query = new URLSearchParams({ type, peer: requester });
    const window = createAppWindow(services, `#/hosting/${encodeURIComponent(sessionId)}?${query}`, {
      bounds: {
        x: workArea.x + workArea.width - SIZE.width - MARGIN,
        y: workArea.y + workArea.height - SIZE.height - MARGIN,
        ...SIZE,
      },
      title: services.words.say('Orvex session in progress'),
      fixedSize: true,
      frameless: true,
      transparent: true,
      overEverything: true,
      show: 'when-painted-without-focus',
      // Whoever sees this computer must not get rid of the banner: the end of the session closes it.
      allowClose: () => lifecycle.isQuitting,
    });
    rdpHostIndicatorWindows.set(sessionId, window);
    const watch = setInterval(() => keepInSight(window), LOOK_MS);
    window.on('closed', () => {
      clearInterval(watch);
      if (rdpHostIndicatorWindows.get(sessionId) !== window) return;
      setTimeout(() => {
        if (lifecycle.isQuitting || rdpHostIndicatorWindows.get(sessionId) !== window) return;
        rdpHostIndicatorWindows.delete(sessionId);
        createHostIndicatorWindow(sessionId, type, requester);
      }, REOPEN_MS);
    });
  }

  /** Whoever steers the pointer can drag it away, and its display may go. */
  function keepInSight(window: DesktopWindow): void {
    const { bounds } = window;
    const { workArea } = platform.displays.matching(bounds);
    const x = clamp(bounds.x, workArea.x, right(workArea) - bounds.width);
    const y = clamp(bounds.y, workArea.y, bottom(workArea) - bounds.height);
    if (!sameRect(bounds, { ...bounds, x, y })) void window.setBounds({ ...bounds, x, y });
  }

  function closeHostIndicatorWindow(sessionId: string): void {
    const window = rdpHostIndicatorWindows.get(sessionId);
    rdpHostIndicatorWindows.delete(sessionId);
    window?.destroy();
  }

  return {
    createHostIndicatorWindow,
    closeHostIndicatorWindow,
    isIndicatorOf: (window: DesktopWindow, sessionId: string) => rdpHostIndicatorWindows.get(sessionId) === window,
  };
}
