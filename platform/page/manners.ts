import { pageScript } from './source.ts';
import { dressWindow, type WindowScriptOptions } from './windowScript.ts';

/** The function through which a page reports that it is being dragged; only our own script sees it. */
export const DRAG_REPORTER = 'reportDrag';

/** The script that gives a page the manners of a desktop window, for a world beside the page's own. */
export function windowManners(options: Omit<WindowScriptOptions, 'reporter'>) {
  return { source: pageScript(dressWindow, { ...options, reporter: DRAG_REPORTER }), worldName: 'window' };
}
