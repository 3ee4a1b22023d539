import { bottom, clamp, right } from '../../platform/rects.ts';
import type { Rect } from '../../platform/types.ts';

const SIZE = { width: 520, height: 720 };
const GAP = 16;
/** Room for the desktop's title bar above the page. */
export const TITLE_BAR = 40;

/** Next to the main window, which explains what the sign-in is for, on the side with more room. */
export function signInPlace(main: Rect, workArea: Rect): Rect {
  const width = Math.min(SIZE.width, workArea.width);
  const height = Math.min(SIZE.height, workArea.height - TITLE_BAR);
  const isLeft = main.x - workArea.x >= right(workArea) - right(main);
  return {
    x: clamp(isLeft ? main.x - GAP - width : right(main) + GAP, workArea.x, right(workArea) - width),
    y: clamp(main.y, workArea.y + TITLE_BAR, bottom(workArea) - height),
    width,
    height,
  };
}
