import type { DevTools, Session } from './devtools.ts';
import type { Rect } from './types.ts';
import type { Parking } from './x11/parking.ts';

/** A window fresh from the browser: unseen, empty, and waiting until its session says that it may run. */
export interface Popup {
  session: Session;
  /** Also the id of the page's main frame. */
  targetId: string;
  /** Its window on the display. */
  xWindow: number;
  ended: Promise<void>;
  close(): void;
}

export interface Popups {
  open(bounds: Rect): Promise<Popup>;
  /** Has the browser's first page do some work, such as reading a picture. */
  run(expression: string): Promise<unknown>;
}

/**
 * Only a page can open a window without an address bar, so the browser's first page, which nobody ever sees,
 * opens all of ours. What other pages open by themselves is closed before it is seen.
 */
export async function openPopups(
  { browser, session, forget }: DevTools,
  parking: Parking,
  scale: number,
): Promise<Popups> {
  type Opened = Omit<Popup, 'xWindow'>;
  const opening: ((popup: Opened) => void)[] = [];
  const ends = new Map<string, () => void>();
  let openerId = '';
  let started: (opener: Session) => void;
  const firstPage = new Promise<Session>((resolve) => {
    started = resolve;
  });

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const page = session(sessionId);
    const { targetId, url, type } = targetInfo;
    // Reached through the menu of a text field.
    if (url.startsWith('devtools:')) {
      browser.tell('Target.closeTarget', { targetId });
      return;
    }
    if (type !== 'page') {
      page.tell('Runtime.runIfWaitingForDebugger');
      return;
    }
    // From here on, what this page opens waits for us too.
    page.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
    if (!openerId) {
      openerId = targetId;
      page.tell('Runtime.runIfWaitingForDebugger');
      started(page);
      return;
    }
    const opened = targetInfo.openerId === openerId ? opening.shift() : undefined;
    if (!opened) {
      browser.tell('Target.closeTarget', { targetId });
      return;
    }
    const ended = new Promise<void>((resolve) => ends.set(sessionId, resolve));
    opened({ session: page, targetId, ended, close: () => browser.tell('Target.closeTarget', { targetId }) });
  });
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    forget(sessionId);
    ends.get(sessionId)?.();
    ends.delete(sessionId);
  });

  browser.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  const opener = await firstPage;
  // It can open windows at once, but whatever runs there longer would be lost when its document arrives.
  const arrived = new Promise((resolve) => opener.on('Page.frameNavigated', resolve));
  opener.tell('Page.enable');
  const evaluate = async (expression: string) => {
    const { result } = await opener.send('Runtime.evaluate', {
      expression,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    });
    return result.value as unknown;
  };
  // The first page's own window is the first that was parked; it stays there.
  void parking.claim({ x: 0, y: 0, width: 0, height: 0 });

  return {
    async run(expression) {
      if ((await evaluate('location.href')) === 'about:blank') await arrived;
      return evaluate(expression);
    },
    async open({ x, y, width, height }) {
      const popup = new Promise<Opened>((resolve) => opening.push(resolve));
      const features = `noopener,popup,left=${x},top=${y},width=${width},height=${height}`;
      void evaluate(`void open('about:blank', '_blank', '${features}')`);
      const opened = await popup;
      const near = { x: x * scale, y: y * scale, width: width * scale, height: height * scale };
      return { ...opened, xWindow: await parking.claim(near) };
    },
  };
}
