import { recordOf } from '../fields.ts';

/** After this time, an empty page is considered broken, and an unreadable one is left alone. */
export const RENDER_CHECK_DEADLINE_MS = 6000;

/**
 * An expression that examines a page. `rootChildren` is -1 without a root element, and errors are returned as `error`.
 */
export const RENDER_PROBE = `(() => {
  try {
    const root = document.getElementById('root');
    const text = (document.body?.innerText ?? '').trim();
    return {
      hash: location.hash || '(none)',
      rootChildren: root ? root.childElementCount : -1,
      sheets: document.styleSheets.length,
      lang: document.documentElement.lang || '(unset)',
      textLen: text.length,
      head: text.slice(0, 80).replace(/\\s+/g, ' '),
    };
  } catch (error) {
    return { error: String(error) };
  }
})()`;

type RenderVerdict = 'rendered' | 'reload' | 'wait' | 'unknown';

/** Decides by the result of the probe whether the page has rendered. */
export function judgeRenderProbe(result: unknown, elapsedMs: number, bundleError: string): RenderVerdict {
  const late = elapsedMs >= RENDER_CHECK_DEADLINE_MS;
  const probe = recordOf(result);
  const rootChildren = probe?.error ? undefined : probe?.rootChildren;
  if (typeof rootChildren !== 'number') return late ? 'unknown' : 'wait';
  if (rootChildren > 0) return 'rendered';
  // Without a root element, the page is incomplete and can never render.
  return rootChildren < 0 || bundleError || late ? 'reload' : 'wait';
}

/** Only the installed pages are checked, not those of a development server, notices or error pages. */
export function isAppRendererUrl(url: string): boolean {
  const address = url.replaceAll('\\', '/').toLowerCase();
  return address.startsWith('file://') && address.includes('/ui/dist/');
}

/** Whether an error has stopped the page's own script, unlike unhandled rejections and errors of other scripts. */
export function isRendererBundleError(level: string, message: string, source: string): boolean {
  return level === 'error' && /^Uncaught\b(?! \(in promise\))/.test(message) && isAppRendererUrl(source);
}
