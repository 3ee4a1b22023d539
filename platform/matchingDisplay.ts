import type { Display, Rect } from './types.ts';

/** The display that shows most of the rectangle, or the nearest one. */
export function matchingDisplay(displays: readonly [Display, ...Display[]], rect: Rect): Display {
  return displays.reduce((best, display) => {
    const gain = overlap(display.bounds, rect) - overlap(best.bounds, rect);
    const nearer = distance(display.bounds, rect) < distance(best.bounds, rect);
    return gain > 0 || (gain === 0 && overlap(best.bounds, rect) === 0 && nearer) ? display : best;
  });
}

/** What both rectangles cover; without size where they do not meet. */
export function intersection(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x),
    height: Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y),
  };
}

function overlap(a: Rect, b: Rect): number {
  const { width, height } = intersection(a, b);
  return width * height;
}

function distance(a: Rect, b: Rect): number {
  return Math.hypot(a.x + a.width / 2 - b.x - b.width / 2, a.y + a.height / 2 - b.y - b.height / 2);
}
