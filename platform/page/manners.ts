import { pageScript } from './source.ts';
import { dressWindow, type WindowScriptOptions } from './windowScript.ts';

/** The function through which a page reports that it is being dragged; only our own script sees it. */
export const DRAG_REPORTER = 'reportDrag';

/** Beside the page's own world, where its scripts reach nothing. */
export const MANNERS_WORLD = 'window';
const USE_TAKER = 'takeUse';
/** Asks in that world whether the user had just clicked or typed there. */
export const takeUseBefore = (time: number): string => `${USE_TAKER}(${time})`;

/** The script that gives a page the manners of a desktop window. */
export function windowManners(options: Omit<WindowScriptOptions, 'reporter' | 'useTaker'>) {
  const names = { reporter: DRAG_REPORTER, useTaker: USE_TAKER };
  return { source: pageScript(dressWindow, { ...options, ...names }), worldName: MANNERS_WORLD };
}
