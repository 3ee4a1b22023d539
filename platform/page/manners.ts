import { pageScript } from './source.ts';
import { dressWindow, type WindowScriptOptions } from './windowScript.ts';

/** The function through which a page reports that it is being dragged. Only the client's own script can access it. */
export const DRAG_REPORTER = 'reportDrag';

/** An isolated world, which the page's own scripts cannot access. */
export const MANNERS_WORLD = 'window';
const USE_TAKER = 'takeUse';
/** An expression for that world: whether the user had just clicked or typed in the page. */
export const takeUseBefore = (time: number): string => `${USE_TAKER}(${time})`;

/** The script that makes a page behave like a desktop window. */
export function windowManners(options: Omit<WindowScriptOptions, 'reporter' | 'useTaker'>) {
  const names = { reporter: DRAG_REPORTER, useTaker: USE_TAKER };
  return { source: pageScript(dressWindow, { ...options, ...names }), worldName: MANNERS_WORLD };
}
