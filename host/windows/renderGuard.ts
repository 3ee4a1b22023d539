import type { DesktopWindow } from '../../platform/types.ts';
import { recordOf } from '../fields.ts';
import type { Services } from '../services.ts';
import { FAILURE_NOTICE_URL } from './failureNotice.ts';
import {
  isAppRendererUrl,
  isRendererBundleError,
  judgeRenderProbe,
  RENDER_CHECK_DEADLINE_MS,
  RENDER_PROBE,
} from './renderVerdict.ts';

const RENDERER_RELOAD_MAX = 5;
const RENDERER_RELOAD_DELAY_MS = 1500;
const RENDER_CHECK_INTERVAL_MS = 1000;
const RENDERER_UNRENDERED_RELOAD_MAX = 2;
const RENDERER_UNRENDERED_RELOAD_DELAY_MS = 2000;
/** The code of a load that was replaced by another one. */
const ABORTED = -3;

/**
 * Makes sure that the window's page loads and renders. If it does not, it is reloaded a few times, and then replaced by
 * a notice, so that the user is never left with an empty window.
 */
export function attachRendererRecovery(
  { log }: Pick<Services, 'log'>,
  window: DesktopWindow,
  urlFactory: () => string,
  label: string,
): { readonly gaveUp: boolean } {
  /** The number of failed loads since the last successful one. */
  let attempts = 0;
  /** The number of reloads because of an empty page, since one last rendered. */
  let unrenderedReloads = 0;
  let gaveUp = false;
  let failedThisNavigation = false;
  /** Counts documents, so that delayed actions never affect a later one. */
  let navigation = 0;
  let bundleError = '';
  let renderCheckTimer: NodeJS.Timeout | undefined;

  const say = (line: string) => log.logStartup(`${label}: ${line}`);
  const isOver = () => gaveUp || window.destroyed;
  const cancelCheck = () => clearTimeout(renderCheckTimer);

  window.on('load-started', () => {
    failedThisNavigation = false;
  });
  window.on('navigated', ({ mainFrame, sameDocument }) => {
    if (!mainFrame || sameDocument) return;
    navigation += 1;
    bundleError = '';
    cancelCheck();
  });
  window.on('console', ({ level, text, source, line }) => {
    if (!bundleError && isRendererBundleError(level, text, source)) bundleError = `${text} (${source}:${line})`;
  });
  window.on('closed', cancelCheck);

  window.on('load-failed', ({ code, description, url, mainFrame }) => {
    if (!mainFrame || code === ABORTED || window.destroyed) return;
    failedThisNavigation = true;
    cancelCheck();
    if (gaveUp) return;
    attempts += 1;
    if (attempts > RENDERER_RELOAD_MAX) {
      return giveUp(`${RENDERER_RELOAD_MAX} attempts (last: ${code} ${description})`);
    }
    say(`renderer load failed (${code} ${description}) for ${url} - attempt ${attempts}/${RENDERER_RELOAD_MAX}`);
    setTimeout(() => {
      if (!isOver()) window.load(urlFactory());
    }, attempts * RENDERER_RELOAD_DELAY_MS);
  });

  window.on('load-finished', () => {
    // The browser's error page also reports that it has loaded.
    if (failedThisNavigation || gaveUp) return;
    if (attempts > 0) say(`renderer recovered after ${attempts} retry(ies)`);
    attempts = 0;
    cancelCheck();
    if (isAppRendererUrl(window.url)) lookLater(navigation, performance.now());
  });

  function lookLater(document: number, loadedAt: number): void {
    renderCheckTimer = setTimeout(() => {
      look(document, loadedAt).catch((error) => say(`render check threw - ${error}`));
    }, RENDER_CHECK_INTERVAL_MS);
  }

  async function look(document: number, loadedAt: number): Promise<void> {
    if (isOver()) return;
    const probe = await window.run(RENDER_PROBE).catch(() => undefined);
    if (document !== navigation || isOver()) return;
    const elapsed = Math.round(performance.now() - loadedAt);

    switch (judgeRenderProbe(probe, elapsed, bundleError)) {
      case 'wait':
        return lookLater(document, loadedAt);
      case 'rendered':
        if (unrenderedReloads > 0) say(`page rendered after ${unrenderedReloads} reload(s)`);
        unrenderedReloads = 0;
        return;
      case 'unknown':
        return say(`render check could not read the page within ${RENDER_CHECK_DEADLINE_MS}ms - leaving it alone`);
      case 'reload':
        return reloadUnrendered(document, whyUnrendered(recordOf(probe)?.rootChildren, elapsed));
    }
  }

  function whyUnrendered(rootChildren: unknown, elapsed: number): string {
    if (rootChildren !== 0) return 'no #root in the page - index.html arrived cut short';
    return bundleError ? `the bundle threw: ${bundleError}` : `#root still empty ${elapsed}ms after the load`;
  }

  function reloadUnrendered(document: number, why: string): void {
    if (unrenderedReloads >= RENDERER_UNRENDERED_RELOAD_MAX) {
      giveUp(`${RENDERER_UNRENDERED_RELOAD_MAX} reloads of a page that loaded but never rendered (last: ${why})`);
      return;
    }
    unrenderedReloads += 1;
    const attempt = `attempt ${unrenderedReloads}/${RENDERER_UNRENDERED_RELOAD_MAX}`;
    const delay = unrenderedReloads * RENDERER_UNRENDERED_RELOAD_DELAY_MS;
    say(`page loaded but never rendered (${why}) - reloading in ${delay}ms, ${attempt}`);
    setTimeout(() => {
      if (document !== navigation || isOver()) return;
      say(`reloading (${attempt})`);
      // Loading the same address with a fragment again would only scroll the page.
      window.reload({ bypassCache: true });
    }, delay);
  }

  function giveUp(reason: string): void {
    gaveUp = true;
    cancelCheck();
    say(`giving up after ${reason} - showing the recovery notice`);
    window.load(FAILURE_NOTICE_URL);
    // If nothing was ever painted, the window is still hidden.
    if (!window.visible) window.show();
  }

  return {
    get gaveUp() {
      return gaveUp;
    },
  };
}
