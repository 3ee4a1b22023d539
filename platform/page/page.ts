import type { Protocol } from 'devtools-protocol';
import type { Session } from '../devtools.ts';
import type { Events } from '../signal.ts';
import type { WindowEvents } from '../types.ts';
import { followConsole } from './console.ts';
import { MANNERS_WORLD, takeUseBefore } from './manners.ts';
import { netErrorNumber } from './netErrors.ts';
import { printPage } from './print.ts';

/** What a page asks leave for. */
export interface PageRules {
  allowNavigation(url: string): boolean;
  allowClose(): boolean;
  newWindow(url: string): void;
  /** One of the client's own pages, rather than one from outside. */
  isOwn: boolean;
  /** Shown before the window is put to use; nobody hears of it. */
  idlePage: string | undefined;
  /** The address that the browser is opening already; without it, the window waits for `navigate`. */
  begunPage: string | undefined;
}

/** What a window's page does, followed over DevTools. */
export interface Page {
  /** The address that the host asked for last. */
  readonly requested: string;
  readonly loading: boolean;
  navigate(url: string): void;
  reload(bypassCache: boolean): void;
  run(expression: string): Promise<unknown>;
  print(file: string): Promise<void>;
}

/** The browser's own page about a failed load names the failure. */
const SHOWN_ERROR = 'loadTimeDataRaw.errorCode';
/** How long a page that has loaded may take to draw its first word before its window shows itself without. */
const EMPTY_PAGE_MS = 150;

/** Follows the page of a new window; `mainFrame` is its frame's id. */
export function followPage(session: Session, mainFrame: string, events: Events<WindowEvents>, rules: PageRules): Page {
  let document: { id: string; url: string; failedUrl: string | undefined } = { id: '', url: '', failedUrl: undefined };
  let loading = true;
  let painted = false;
  /** The address that the host itself asked for: it needs nobody's leave. */
  let requested = rules.begunPage ?? '';
  /** A new document is on its way: the old one may go without anybody's leave to close. */
  let leaving = false;
  let documentCame = () => {};
  const firstDocument = new Promise<void>((resolve) => {
    documentCame = resolve;
  });

  session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
    if (frameId !== mainFrame || url === rules.idlePage || /same/i.test(navigationType)) return;
    loading = true;
    events.raise('load-started', undefined);
  });
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId === mainFrame) loading = false;
  });
  session.on('Page.frameNavigated', ({ frame }) => takeDocument(frame));

  function takeDocument(frame: Protocol.Page.Frame) {
    if (frame.url === rules.idlePage || frame.loaderId === document.id) return;
    const isMain = frame.id === mainFrame;
    const url = frame.url + (frame.urlFragment ?? '');
    if (isMain) {
      document = { id: frame.loaderId, url, failedUrl: frame.unreachableUrl };
      leaving = false;
      documentCame();
      // The browser asks before it closes a page only if somebody has used it. A page from outside could open
      // windows by that.
      if (rules.isOwn) session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    }
    if (!frame.unreachableUrl) events.raise('navigated', { url, mainFrame: isMain, sameDocument: false });
    else if (!isMain) reportFailure('ERR_FAILED', frame.unreachableUrl, false);
  }
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId === mainFrame) document.url = url;
    events.raise('navigated', { url, mainFrame: frameId === mainFrame, sameDocument: true });
  });
  session.on('Page.lifecycleEvent', async ({ loaderId, name }) => {
    if (loaderId !== document.id) return;
    const { failedUrl } = document;
    if (failedUrl !== undefined) {
      if (name === 'DOMContentLoaded') reportFailure(await run(SHOWN_ERROR).catch(() => null), failedUrl, true);
      // The browser's own page about a failed load is fit to be seen in place of one from outside.
      if (rules.isOwn) return;
    } else if (name === 'load') {
      loading = false;
      events.raise('load-finished', undefined);
    }
    if (name === 'firstContentfulPaint') showPaint();
    // A page may have nothing to draw.
    if (name === 'load') setTimeout(showPaint, EMPTY_PAGE_MS);
  });

  function showPaint() {
    if (painted) return;
    painted = true;
    events.raise('ready-to-show', undefined);
  }

  function reportFailure(error: unknown, url: string, isMain: boolean) {
    const description = typeof error === 'string' ? error : 'ERR_FAILED';
    if (isMain) loading = false;
    events.raise('load-failed', { code: netErrorNumber(description), description, url, mainFrame: isMain });
  }

  session.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
    const url = request.url + (request.urlFragment ?? '');
    const isOwn = !redirectedRequestId && (url === requested || request.url === document.url.split('#')[0]);
    if (frameId !== mainFrame || isOwn || rules.allowNavigation(url))
      session.tell('Fetch.continueRequest', { requestId });
    else session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  });
  session.on('Page.windowOpen', ({ url, userGesture }) => (rules.isOwn || userGesture) && rules.newWindow(url));

  session.on('Page.frameRequestedNavigation', async ({ frameId, url, disposition }) => {
    if (disposition !== 'newTab' && disposition !== 'newWindow') leaving ||= frameId === mainFrame;
    // A link that was clicked with the middle button or with a key held down, or a script that pretends so.
    else if (rules.isOwn || (await wasJustUsed(frameId).catch(() => false))) rules.newWindow(url);
  });
  session.on('Page.frameClearedScheduledNavigation', ({ frameId }) => {
    if (frameId === mainFrame) leaving = false;
  });
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    // The same question comes before a new document and before the window closes.
    session.tell('Page.handleJavaScriptDialog', { accept: leaving || rules.allowClose() });
    leaving = false;
  });

  session.on('Inspector.targetCrashed', () => events.raise('page-gone', { reason: 'crashed' }));

  /** Whether somebody has just clicked or typed there. Each click and key counts once. */
  async function wasJustUsed(frameId: string): Promise<boolean> {
    const expression = takeUseBefore(Date.now());
    const world = await session.send('Page.createIsolatedWorld', { frameId, worldName: MANNERS_WORLD });
    const question = { expression, contextId: world.executionContextId };
    return (await session.send('Runtime.evaluate', question)).result.value === true;
  }

  async function run(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      // A file dialog opens only for a page that somebody uses.
      userGesture: rules.isOwn,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  session.tell('Page.enable');
  followLifecycle().catch(() => {});
  // Nobody reads what a page from outside writes, and it could write more than the client can take.
  if (rules.isOwn)
    followConsole(session, (message) => {
      // The browser minds that the window's first page goes unused.
      if (message.source !== rules.idlePage) events.raise('console', message);
    });
  session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });

  /** Tells also what the document has gone through already, so that one must be known first. */
  async function followLifecycle() {
    if (rules.begunPage) {
      const { frameTree } = await session.send('Page.getFrameTree');
      if (frameTree.frame.url) takeDocument(frameTree.frame);
    }
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
  }

  return {
    get requested() {
      return requested;
    },
    get loading() {
      return loading;
    },
    navigate(url) {
      requested = url;
      leaving = true;
      session.tell('Page.navigate', { url });
    },
    reload(ignoreCache) {
      leaving = true;
      session.tell('Page.reload', { ignoreCache });
    },
    async run(expression) {
      await firstDocument;
      return run(expression);
    },
    print: (file) => printPage(session, file),
  };
}
