import { recordOf } from '../fields.ts';

/** From then on an empty page counts as broken, and one that cannot be read is left alone. */
export const RENDER_CHECK_DEADLINE_MS = 6000;

/** A look into a page, run there: `rootChildren` is -1 without a root element, and a failure comes back as `error`. */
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

export type RenderVerdict = 'rendered' | 'reload' | 'wait' | 'unknown';

/** Judges one look at a page that loaded: has the page bundle drawn into its root element? */
export function judgeRenderProbe(result: unknown, elapsedMs: number, bundleError: string): RenderVerdict {
  const late = elapsedMs >= RENDER_CHECK_DEADLINE_MS;
  const probe = recordOf(result);
  const rootChildren = probe?.error ? undefined : probe?.rootChildren;
  if (typeof rootChildren !== 'number') return late ? 'unknown' : 'wait';
  if (rootChildren > 0) return 'rendered';
  // Without a root element the page itself arrived cut short: nothing can ever draw into it.
  return rootChildren < 0 || bundleError || late ? 'reload' : 'wait';
}

/** The installed page bundle, which alone can be judged: not a development server, a notice or an error page. */
export function isAppRendererUrl(url: string): boolean {
  const address = url.replaceAll('\\', '/').toLowerCase();
  return address.startsWith('file://') && address.includes('/ui/dist/');
}

/** Tells an error that stopped the page bundle from a rejected promise and from errors of other scripts. */
export function isRendererBundleError(level: string, message: string, source: string): boolean {
  return level === 'error' && /^Uncaught\b(?! \(in promise\))/.test(message) && isAppRendererUrl(source);
}
