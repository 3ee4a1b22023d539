import { pageScript } from './source.ts';
import { installWindowBehaviour, type WindowScriptOptions } from './windowScript.ts';

/** The function through which a page reports that it is being dragged. Only the client's own script can access it. */
export const DRAG_REPORTER = 'reportDrag';

/** An isolated world, which the page's own scripts cannot access. */
export const ISOLATED_WORLD = 'window';
const INPUT_TAKER = 'takeInput';
/** An expression for that world: whether the user had just clicked or typed in the page. */
export const takeInputBefore = (time: number): string => `${INPUT_TAKER}(${time})`;

/** The script that makes a page behave like a desktop window. */
export function windowBehaviour(options: Omit<WindowScriptOptions, 'reporter' | 'inputTaker'>) {
  const names = { reporter: DRAG_REPORTER, inputTaker: INPUT_TAKER };
  return { source: pageScript(installWindowBehaviour, { ...options, ...names }), worldName: ISOLATED_WORLD };
}
