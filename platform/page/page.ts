import type { Protocol } from 'devtools-protocol';
import { FILE_QUESTION } from '../bridge/filePaths.ts';
import type { Session } from '../devtools.ts';
import type { Events } from '../signal.ts';
import type { WindowEvents } from '../types.ts';
import { netErrorNumber } from './netErrors.ts';

/** What a page asks leave for. */
export interface PageRules {
  allowNavigation(url: string): boolean;
  allowClose(): boolean;
  newWindow(url: string): void;
  /** Whether the browser's own page about a failed load is fit to be seen. */
  showsFailures: boolean;
}

/** What a window's page does, followed over DevTools. */
export interface Page {
  /** The address that the host asked for last. */
  readonly requested: string;
  navigate(url: string): void;
  reload(bypassCache: boolean): void;
  run(expression: string): Promise<unknown>;
}

/** Follows the page of a new window; `mainFrame` is its frame's id. */
export function followPage(session: Session, mainFrame: string, events: Events<WindowEvents>, rules: PageRules): Page {
  let document = '';
  let documentUrl = '';
  let failed = false;
  let painted = false;
  /** The address that the host itself asked for: it needs nobody's leave. */
  let requested = '';
  let reloading = false;
  let documentCame = () => {};
  const firstDocument = new Promise<void>((resolve) => {
    documentCame = resolve;
  });

  session.on('Page.frameStartedLoading', ({ frameId }) => {
    if (frameId === mainFrame) events.raise('load-started', undefined);
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    const isMain = frame.id === mainFrame;
    if (isMain) {
      document = frame.loaderId;
      documentUrl = frame.url + (frame.urlFragment ?? '');
      failed = frame.unreachableUrl !== undefined;
      reloading = false;
      documentCame();
    }
    const url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
    if (frame.unreachableUrl) void reportFailure(frame.unreachableUrl, isMain);
    else events.raise('navigated', { url, mainFrame: isMain, sameDocument: false });
  });
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId === mainFrame) documentUrl = url;
    events.raise('navigated', { url, mainFrame: frameId === mainFrame, sameDocument: true });
  });
  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== mainFrame || loaderId !== document) return;
    if (name === 'load' && !failed) events.raise('load-finished', undefined);
    if (painted || (failed && !rules.showsFailures) || (name !== 'load' && name !== 'firstContentfulPaint')) return;
    painted = true;
    events.raise('ready-to-show', undefined);
  });

  async function reportFailure(url: string, isMain: boolean) {
    const name = isMain ? await run('loadTimeDataRaw.errorCode').catch(() => null) : null;
    const description = typeof name === 'string' ? name : 'ERR_FAILED';
    events.raise('load-failed', { code: netErrorNumber(description), description, url, mainFrame: isMain });
  }

  session.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
    const url = request.url + (request.urlFragment ?? '');
    const isOwn =
      !redirectedRequestId && (url === requested || (reloading && request.url === documentUrl.split('#')[0]));
    if (frameId !== mainFrame || isOwn || rules.allowNavigation(url))
      session.tell('Fetch.continueRequest', { requestId });
    else session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  });
  session.on('Page.windowOpen', ({ url }) => rules.newWindow(url));

  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    // The same question comes before a new document and before the window closes.
    session.tell('Page.handleJavaScriptDialog', { accept: reloading || rules.allowClose() });
  });

  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    if (type === FILE_QUESTION) return;
    const at = stackTrace?.callFrames[0];
    const level =
      type === 'error' || type === 'assert' ? 'error' : type === 'warning' || type === 'debug' ? type : 'info';
    events.raise('console', {
      level,
      text: args.map(textOf).join(' '),
      source: at?.url ?? '',
      line: (at?.lineNumber ?? -1) + 1,
    });
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    const what = exception?.description?.split('\n')[0] ?? (exception && textOf(exception)) ?? '';
    events.raise('console', {
      level: 'error',
      text: `${text} ${what}`.trim(),
      source: url ?? '',
      line: lineNumber + 1,
    });
  });
  session.on('Log.entryAdded', ({ entry }) => {
    const level = entry.level === 'verbose' ? 'debug' : entry.level;
    events.raise('console', { level, text: entry.text, source: entry.url ?? '', line: (entry.lineNumber ?? -1) + 1 });
  });
  session.on('Inspector.targetCrashed', () => events.raise('page-gone', { reason: 'crashed' }));

  async function run(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  session.tell('Page.enable');
  session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
  session.tell('Runtime.enable');
  session.tell('Log.enable');
  session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });

  return {
    get requested() {
      return requested;
    },
    navigate(url) {
      requested = url;
      session.tell('Page.navigate', { url });
    },
    reload(ignoreCache) {
      reloading = true;
      session.tell('Page.reload', { ignoreCache });
    },
    async run(expression) {
      await firstDocument;
      return run(expression);
    },
  };
}

function textOf({ value, description, unserializableValue }: Protocol.Runtime.RemoteObject): string {
  return value === undefined
    ? (description ?? unserializableValue ?? 'undefined')
    : typeof value === 'string'
      ? value
      : JSON.stringify(value);
}
