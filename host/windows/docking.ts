import { bottom, right } from '../../platform/rects.ts';
import type { Point, Rect } from '../../platform/types.ts';
import { rectsOverlapBeyondTolerance, rectTouches, WIDGET_TOUCH_TOLERANCE } from './toolRects.ts';

/**
 * How far each tool window has to move when the main window is resized. Windows that touch the main window stay at the
 * same edge, windows that touch those move along, and all others stay in place. The result is in the order of moving.
 */
export function dockingShifts<Id>(tools: ReadonlyMap<Id, Rect>, before: Rect, after: Rect): Map<Id, Point> {
  const shifts = new Map<Id, Point>();
  for (const [id, rect] of tools) {
    if (rectTouches(rect, before) || rectsOverlapBeyondTolerance(rect, after)) {
      shifts.set(id, shiftBesideMainWindow(rect, before, after));
    }
  }
  for (let known = -1; known < shifts.size; ) {
    known = shifts.size;
    for (const [id, rect] of tools) {
      if (shifts.has(id)) continue;
      const neighbour = [...shifts].find(([other]) => rectTouches(rect, tools.get(other) ?? rect));
      if (neighbour) shifts.set(id, neighbour[1]);
    }
  }
  return shifts;
}

function shiftBesideMainWindow(rect: Rect, before: Rect, after: Rect): Point {
  const shift = { x: after.x + after.width / 2 - (before.x + before.width / 2), y: after.y - before.y };
  if (right(rect) <= before.x + WIDGET_TOUCH_TOLERANCE) shift.x = after.x - before.x;
  else if (rect.x >= right(before) - WIDGET_TOUCH_TOLERANCE) shift.x = right(after) - right(before);
  if (rect.y >= bottom(before) - WIDGET_TOUCH_TOLERANCE) shift.y = bottom(after) - bottom(before);
  return shift;
}
