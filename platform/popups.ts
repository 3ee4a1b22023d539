import { setTimeout as sleep } from 'node:timers/promises';
import { START_PAGE } from './browser.ts';
import type { DevTools, Session } from './devtools.ts';
import { windowManners } from './page/manners.ts';
import { screenPixels } from './rects.ts';
import type { Rect } from './types.ts';
import type { Parking } from './x11/parking.ts';

/** A window fresh from the browser: unseen, empty, and perhaps waiting until its session says that it may run. */
export interface Popup {
  session: Session;
  /** Also the id of the page's main frame. */
  targetId: string;
  /** The page that it has begun to show by itself. */
  firstPage?: string;
  /** Its window on the display. */
  xWindow: number;
  ended: Promise<void>;
  close(): void;
}

export interface Popups {
  open(bounds: Rect): Promise<Popup>;
  /** Has a page that nobody sees do some work, such as reading a picture. */
  run(expression: string): Promise<unknown>;
}

const AUTO_ATTACH = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
const FRAME_MANNERS = windowManners({ frameless: false, resizable: false, guarded: false });
const FIRST_LOAD_MS = 3000;
/** A page is painted soon after it was loaded, if it has anything to paint. */
const FIRST_PAINT_MS = 300;
const RETRY_MS = 50;
const CLOSE_AGAIN_MS = 500;

type Opened = Omit<Popup, 'xWindow'>;

/**
 * Only a page can open a window without an address bar. The browser's first window is taken as it is, so that it
 * is there soonest; it then opens one that nobody ever sees, which opens all others. What pages open by
 * themselves is closed before it is seen.
 */
export function openPopups(
  { browser, session, forget }: DevTools,
  parking: Parking,
  scale: number,
  firstPage = START_PAGE,
): Popups {
  const expected: ((page: Opened) => void)[] = [];
  const ends = new Map<string, () => void>();
  /** The page that we have open windows; the browser's first one comes from none. */
  let openerId: string | undefined;

  /** From here on, what this page opens and the frames that it loads wait for us too. */
  const watch = (page: Session) => {
    page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const part = session(sessionId);
      watch(part);
      // A frame from another site has a process of its own, and is told its manners separately.
      if (targetInfo.type === 'iframe') {
        part.tell('Page.enable');
        part.tell('Page.addScriptToEvaluateOnNewDocument', FRAME_MANNERS);
      }
      part.tell('Runtime.runIfWaitingForDebugger');
    });
    page.on('Target.detachedFromTarget', ({ sessionId }) => forget(sessionId));
    page.tell('Target.setAutoAttach', AUTO_ATTACH);
  };

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url, openerId: from } }) => {
    const page = session(sessionId);
    // A page of the browser's own tools, reached through the menu of a text field.
    const isTool = url.startsWith('devtools:');
    if (type !== 'page' && !isTool) {
      page.tell('Runtime.runIfWaitingForDebugger');
      return;
    }
    const close = () => void closeTarget(browser, targetId);
    const take = isTool || from !== openerId ? undefined : expected.shift();
    if (!take) {
      close();
      // The page that opened it shares its thread, and would stand still for as long as this one waits.
      page.tell('Runtime.runIfWaitingForDebugger');
      return;
    }
    watch(page);
    take({ session: page, targetId, close, ended: new Promise((resolve) => ends.set(sessionId, resolve)) });
  });
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    forget(sessionId);
    ends.get(sessionId)?.();
    ends.delete(sessionId);
  });

  const nextPage = () => new Promise<Opened>((resolve) => expected.push(resolve));
  const first = nextPage();
  browser.tell('Target.setAutoAttach', AUTO_ATTACH);

  /** The first window gets the browser to itself: all else waits until its page is painted. */
  let loaded = () => {};
  const firstLoad = new Promise<void>((resolve) => {
    loaded = resolve;
    setTimeout(resolve, FIRST_LOAD_MS).unref();
  });
  const opener = firstLoad.then(makeOpener);
  opener.catch(() => {});

  async function makeOpener(): Promise<Opened> {
    const page = await first;
    openerId = page.targetId;
    const opened = nextPage();
    await openFrom(page, '');
    const hidden = await opened;
    openerId = hidden.targetId;
    hidden.session.tell('Runtime.runIfWaitingForDebugger');
    // The page's process can end, often because the memory ran out.
    hidden.session.on('Inspector.targetCrashed', () => hidden.session.tell('Page.reload'));
    parking.bury(await parking.claim({ x: 0, y: 0, width: 0, height: 0 }));
    return hidden;
  }

  let isFirst = true;
  async function takeFirst(): Promise<Opened> {
    const page = await first;
    let inUse = firstPage !== START_PAGE;
    page.session.on('Page.frameNavigated', ({ frame }) => {
      inUse ||= frame.url !== START_PAGE;
    });
    page.session.on('Page.lifecycleEvent', ({ name }) => {
      if (name === 'firstContentfulPaint') loaded();
      if (name === 'load' && inUse) setTimeout(loaded, FIRST_PAINT_MS);
    });
    // Without any window the browser would end.
    return { ...page, firstPage, close: () => void opener.then(page.close, page.close) };
  }

  return {
    async run(expression) {
      const { session: page } = await opener;
      const { result } = await page.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
      return result.value as unknown;
    },
    async open(bounds) {
      let opened: Promise<Opened>;
      if (isFirst) {
        isFirst = false;
        opened = takeFirst();
      } else {
        const page = await opener;
        const { x, y, width, height } = bounds;
        opened = nextPage();
        await openFrom(page, `left=${x},top=${y},width=${width},height=${height}`);
      }
      const page = await opened;
      return { ...page, xWindow: await parking.claim(screenPixels(bounds, scale)) };
    },
  };
}

/** The browser forgets to close a page that changes its document just now; so it is told until there is no such page. */
async function closeTarget(browser: Session, targetId: string): Promise<void> {
  try {
    for (;;) {
      await browser.send('Target.closeTarget', { targetId });
      await sleep(CLOSE_AGAIN_MS, undefined, { ref: false });
    }
  } catch {
    // It is gone.
  }
}

/** Has the page open a window, in a world of its own, where the page's scripts cannot have changed anything. */
async function openFrom({ session, targetId: frameId, ended }: Opened, features: string): Promise<void> {
  const expression = `void open('about:blank', '_blank', 'noopener,popup,${features}')`;
  for (;;) {
    try {
      const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', { frameId });
      await session.send('Runtime.evaluate', { expression, userGesture: true, contextId });
      return;
    } catch (error) {
      // A page that changes its document just now forgets what it was told.
      const isGone = await Promise.race([ended.then(() => true), sleep(RETRY_MS, false)]);
      if (isGone) throw error;
    }
  }
}
