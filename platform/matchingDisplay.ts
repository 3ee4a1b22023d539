import { getVisibleArea } from './rects.ts';
import type { Display, Rect } from './types.ts';

/** The display that shows most of the rectangle, or the nearest one. */
export function matchingDisplay(displays: readonly [Display, ...Display[]], rect: Rect): Display {
  const shownBy = ({ bounds }: Display) => getVisibleArea(rect, bounds);
  const distanceTo = ({ bounds }: Display) =>
    Math.hypot(
      bounds.x + bounds.width / 2 - (rect.x + rect.width / 2),
      bounds.y + bounds.height / 2 - (rect.y + rect.height / 2),
    );
  return displays.reduce((best, display) => {
    if (shownBy(display) !== shownBy(best)) return shownBy(display) > shownBy(best) ? display : best;
    return shownBy(best) === 0 && distanceTo(display) < distanceTo(best) ? display : best;
  });
}
