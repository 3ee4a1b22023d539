import type { MainWindowLayout, PushChannel, PushPayloads } from '../../contract/index.ts';
import { createSignal } from '../../platform/signal.ts';
import type { DesktopWindow, Rect, WindowOptions } from '../../platform/types.ts';
import { textOf } from '../fields.ts';
import type { PageHandlers, Services } from '../services.ts';
import { createAppWindow, whenSettled } from './appWindow.ts';
import { createDeliveryQueue } from './deliveryQueue.ts';
import {
  defaultMainWindowBounds,
  isRestorableMainWindowBounds,
  mainWindowBoundsAtSize,
  mainWindowSize,
  normalizeMainWindowBounds,
  sizeWithin,
} from './mainWindowPlacement.ts';
import { distanceBetweenRects, rectFromBounds, sameSize, WIDGET_TOUCH_TOLERANCE } from './rects.ts';
import { attachRendererDiagnostics } from './renderDiagnostics.ts';
import { attachRendererRecovery } from './renderGuard.ts';
import { atScale, rescaledPlace, savedPlace, savedScale } from './savedPlace.ts';
import type { WindowState } from './windowState.ts';

const LINK_MAX_LENGTH = 4096;
/** What a request from outside the client, such as the browser extension's, may open. */
const EXTERNALLY_OPENABLE_TOOLS = ['password-vault', 'link-inspector'];

export type MainWindow = ReturnType<typeof createMainWindowController>;

/** KDE makes room for a panel that comes later, but for one pixel: no tool would find a place beside the window. */
function slightlyOutside(bounds: Rect, workArea: Rect): boolean {
  const away = distanceBetweenRects(bounds, mainWindowBoundsAtSize(bounds, bounds, workArea));
  return away > 0 && away <= WIDGET_TOUCH_TOLERANCE;
}

/** The client's one fixed window. Closing it only puts it away; it lives until the client quits. */
export function createMainWindowController(services: Services, state: WindowState) {
  const { platform, lifecycle } = services;
  const shown = createSignal();
  const hidden = createSignal();
  const resized = createSignal<{ before: Rect; after: Rect }>();
  const pageListens = createSignal();
  const deliveries = createDeliveryQueue(pageListens.raise);
  let mainWindow: DesktopWindow | null = null;
  let layoutChange = Promise.resolve();

  const layout = (): MainWindowLayout => ({ expanded: state.config.mainWindowExpanded });
  const scale = () => platform.displays.primary().scaleFactor;
  const size = () => mainWindowSize(state.config.mainWindowExpanded);
  /** The size that the window was last given; a desktop may have another mind. */
  let givenSize = size();
  const isRestorable = (bounds: Rect) =>
    isRestorableMainWindowBounds(
      bounds,
      platform.displays.all().map((display) => display.workArea),
    );

  function createMainWindow(show: WindowOptions['show'] = 'when-painted'): void {
    const window = createAppWindow(services, '#/boot', {
      bounds: getWindowPlacement(),
      show,
      fixedSize: true,
      frameless: true,
      allowClose: () => {
        // Without a tray this is how the desktop's dock quits a program that it lists.
        if ((window.minimized || recovery.gaveUp) && !platform.trayShown) lifecycle.quit();
        if (!lifecycle.isQuitting) putAway();
        // The notice that replaces a broken page says to open the client again: only a new window tries anew.
        return lifecycle.isQuitting || recovery.gaveUp;
      },
    });
    mainWindow = window;
    deliveries.pageLoads();
    attachRendererDiagnostics(services, window, 'main window');
    const recovery = attachRendererRecovery(services, window, () => services.buildRendererAppUrl(), 'main window');

    whenSettled(window, () => {
      if (window.minimized) return;
      saveMainWindowBounds(window.bounds);
      // The user may have taken it to a smaller display, or back to a larger one.
      const { workArea } = platform.displays.matching(window.bounds);
      if (!sameSize(sizeWithin(size(), workArea), givenSize) || slightlyOutside(window.bounds, workArea))
        void resize(window);
    });
    window.on('load-started', deliveries.pageLoads);
    window.on('page-gone', deliveries.pageLoads);
    window.on('shown', () => shown.raise());
    window.on('restored', () => shown.raise());
    window.on('hidden', () => {
      if (!window.destroyed) saveMainWindowBounds(window.bounds);
      hidden.raise();
    });
    window.on('closed', () => {
      mainWindow = null;
    });
  }

  /** Into the tray, or to where minimised windows wait: without a tray, nothing could bring back a hidden one. */
  function putAway(): void {
    if (platform.trayShown) mainWindow?.hide();
    else minimize();
  }

  /** The tool windows go too, and are back with it. */
  function minimize(): void {
    mainWindow?.minimize();
    hidden.raise();
  }

  function getWindowPlacement(): Rect {
    const saved = normalizeMainWindowBounds(state.config.mainWindowBounds, state.config.mainWindowExpanded);
    const scaleThen = savedScale(saved);
    const place = saved && atScale(saved, scaleThen, scale());
    const isUsable = place && isRestorable(place);
    const display = isUsable ? platform.displays.matching(place) : platform.displays.primary();
    const { workArea } = display;
    givenSize = sizeWithin(size(), workArea);
    if (!isUsable) return defaultMainWindowBounds(workArea, givenSize);
    if (scaleThen !== scale()) {
      const sizeThen = sizeWithin(size(), atScale(workArea, scale(), scaleThen));
      return rescaledPlace({ ...saved, ...sizeThen }, scaleThen, givenSize, display);
    }
    return sameSize(givenSize, place) ? place : mainWindowBoundsAtSize(place, givenSize, workArea);
  }

  /** Gives the window the layout's size, or what its display has room for. */
  async function resize(window: DesktopWindow): Promise<{ before: Rect; after: Rect }> {
    const before = rectFromBounds(window.bounds);
    const { workArea } = platform.displays.matching(before);
    givenSize = sizeWithin(size(), workArea);
    const { x, y } = await window.setBounds(mainWindowBoundsAtSize(before, givenSize, workArea));
    return { before, after: rectFromBounds({ x, y, ...givenSize }) };
  }

  /** A place that no display shows is not worth remembering. */
  function saveMainWindowBounds({ x, y }: Rect): void {
    const bounds = rectFromBounds({ x, y, ...size() });
    if (isRestorable(bounds)) state.change({ mainWindowBounds: savedPlace(bounds, scale()) });
  }

  function focusMainWindow(): void {
    if (!mainWindow) {
      createMainWindow();
      return;
    }
    if (!mainWindow.visible) mainWindow.show();
    if (mainWindow.minimized) mainWindow.restore();
    mainWindow.focus();
  }

  function setMainWindowExpanded(expanded: boolean): Promise<void> {
    // One after the other: each starts from the place that the one before it left.
    layoutChange = layoutChange.then(async () => {
      if (expanded === state.config.mainWindowExpanded) return;
      state.change({ mainWindowExpanded: expanded });
      if (!mainWindow) return;
      const change = await resize(mainWindow);
      resized.raise(change);
      saveMainWindowBounds(change.after);
      mainWindow?.send('main-window-layout-changed', layout());
    });
    return layoutChange;
  }

  /** For the main window's page alone, as soon as it listens. */
  function deliver<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void {
    deliveries.deliver(() => mainWindow?.send(channel, payload));
  }

  function bringForwardWith<C extends PushChannel>(channel: C, payload: PushPayloads[C]): void {
    focusMainWindow();
    deliver(channel, payload);
  }

  function showMainWindowOnPage(page: unknown): void {
    bringForwardWith('navigate-to-page', { page: textOf(page).trim() });
  }

  platform.onRescaled(() => {
    if (!mainWindow) return;
    const { visible, minimized } = mainWindow;
    mainWindow.destroy();
    createMainWindow(visible ? 'when-painted-without-focus' : 'never');
    const stop = mainWindow.on('shown', () => {
      stop();
      if (minimized) minimize();
    });
  });

  return {
    /** Null until there is one, and when it is gone. */
    get window() {
      return mainWindow;
    },
    onShown: shown.subscribe,
    onHidden: hidden.subscribe,
    /** The layout changed; moving the window alone does not count. */
    onResized: resized.subscribe,
    /** Its page is new: it knows nothing of what was pushed before. */
    onPageListens: pageListens.subscribe,

    createMainWindow,
    /** Brings the main window forward; makes it when there is none. */
    focusMainWindow,
    putAway,
    deliver,
    /** The page reported itself ready for deliveries. */
    pageListens: deliveries.pageListens,

    showLinkInspectorFor(link: unknown): void {
      const text = typeof link === 'string' ? link.trim() : '';
      // biome-ignore lint/suspicious/noControlCharactersInRegex: a link with control characters is refused
      if (lifecycle.isQuitting || !text || text.length > LINK_MAX_LENGTH || /[\0-\x1f]/.test(text)) return;
      bringForwardWith('inspect-link', { link: text });
    },
    showFileEncryptionFor(path: string): void {
      if (!lifecycle.isQuitting && path) bringForwardWith('open-encrypted-file', { path });
    },
    showToolFor(tool: unknown): void {
      const id = typeof tool === 'string' ? tool.trim() : '';
      if (lifecycle.isQuitting || !EXTERNALLY_OPENABLE_TOOLS.includes(id)) return;
      bringForwardWith('tray-action', { type: 'open-tool', id });
    },
    showMainWindowOnPage,

    handlers: {
      requests: {
        'get-main-window-layout': layout,
        'set-main-window-expanded': async (from, expanded: unknown) => {
          if (from === mainWindow && typeof expanded === 'boolean') await setMainWindowExpanded(expanded);
          return layout();
        },
      },
      messages: { 'show-main-page': (_from, page) => showMainWindowOnPage(page) },
    } satisfies PageHandlers,
  };
}
