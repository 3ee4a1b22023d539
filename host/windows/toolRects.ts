/** Geometry of tool windows: whether they touch, overlap or are visible. */
import { bottom, getVisibleArea, right } from '../../platform/rects.ts';
import type { Rect } from '../../platform/types.ts';

/** How near two edges count as touching, and how deep an overlap must be to count as a collision. */
export const WIDGET_TOUCH_TOLERANCE = 8;

/** A shared edge does not count as an overlap. */
export function rectsOverlap(a: Rect, b: Rect): boolean {
  return rectsOverlapBeyondTolerance(a, b, 0);
}

export function rectsOverlapBeyondTolerance(a: Rect, b: Rect, tolerance = WIDGET_TOUCH_TOLERANCE): boolean {
  return (
    a.x < right(b) - tolerance &&
    right(a) > b.x + tolerance &&
    a.y < bottom(b) - tolerance &&
    bottom(a) > b.y + tolerance
  );
}

/** Whether they are next to each other or one above the other. Meeting at a corner does not count. */
export function rectTouches(a: Rect, b: Rect): boolean {
  const near = (edge: number, other: number) => Math.abs(edge - other) <= WIDGET_TOUCH_TOLERANCE;
  const besides = near(right(a), b.x) || near(right(b), a.x);
  const stacked = near(bottom(a), b.y) || near(bottom(b), a.y);
  return (
    (besides && rangesOverlap(a.y, bottom(a), b.y, bottom(b))) ||
    (stacked && rangesOverlap(a.x, right(a), b.x, right(b)))
  );
}

function rangesOverlap(start: number, end: number, otherStart: number, otherEnd: number): boolean {
  return Math.max(start, otherStart) < Math.min(end, otherEnd);
}

export function rectWithinWorkArea(rect: Rect, workArea: Rect): boolean {
  return (
    rect.x >= workArea.x && rect.y >= workArea.y && right(rect) <= right(workArea) && bottom(rect) <= bottom(workArea)
  );
}

/** Between the top left corners. */
export function distanceBetweenRects(a: Rect, b: Rect): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** Whether at least three quarters are visible, on one display or across several. */
export function rectSubstantiallyVisible(rect: Rect, workAreas: Rect[]): boolean {
  const visible = workAreas.reduce((sum, workArea) => sum + getVisibleArea(rect, workArea), 0);
  return visible >= 0.75 * Math.max(1, rect.width * rect.height);
}
