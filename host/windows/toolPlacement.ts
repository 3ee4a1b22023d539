import { bottom, clamp, rectFromBounds, right } from '../../platform/rects.ts';
import type { Point, Rect, Size } from '../../platform/types.ts';
import { distanceBetweenRects, rectsOverlap, rectWithinWorkArea } from './toolRects.ts';
import { WIDGET_MIN_SIZE } from './toolWindowConfig.ts';

/** The largest share of the display's width and height that a tool window may use. */
const WIDGET_MAX_SCREEN_RATIO = 0.98;

/** Moves a rectangle into the work area and reduces its size if necessary. The top left corner always stays visible. */
export function clampWidgetBoundsToDisplay(bounds: Rect, workArea: Rect): Rect {
  const rect = rectFromBounds(bounds);
  const most = (side: number, least: number) => Math.max(least, Math.floor(side * WIDGET_MAX_SCREEN_RATIO));
  const width = Math.min(rect.width, most(workArea.width, WIDGET_MIN_SIZE.width));
  const height = Math.min(rect.height, most(workArea.height, WIDGET_MIN_SIZE.height));
  return {
    x: clamp(rect.x, workArea.x, right(workArea) - width),
    y: clamp(rect.y, workArea.y, bottom(workArea) - height),
    width,
    height,
  };
}

/** The positions next to a window, in order of preference: at its sides, then above and below. */
function buildSnapCandidates(source: Rect, { width, height }: Size): Rect[] {
  const beside = snapOffsets(source.height, height).flatMap((offset) => [
    { x: source.x - width, y: source.y + offset, width, height },
    { x: right(source), y: source.y + offset, width, height },
  ]);
  const stacked = snapOffsets(source.width, width).flatMap((offset) => [
    { x: source.x + offset, y: source.y - height, width, height },
    { x: source.x + offset, y: bottom(source), width, height },
  ]);
  return [...beside, ...stacked];
}

/** The possible offsets along a side: at its start, its end or its middle, then in steps of the window's length. */
function snapOffsets(side: number, length: number): number[] {
  const last = Math.max(0, side - length);
  const offsets = [0, last, Math.round(last / 2)];
  for (let offset = length; offset < last; offset += length) offsets.push(offset);
  return [...new Set(offsets)];
}

export interface Surroundings {
  /** The main window, even if it is hidden. */
  main: Rect | null;
  /** The other tool windows, the oldest first. */
  tools: Rect[];
  /** The work area of the display on which the window opens. */
  workArea: Rect;
}

/**
 * Finds a free position next to the main window or a tool window: the first one, or the one nearest to the preferred
 * position. If there is none, the window goes to the opposite side of the screen from the main window. Null if it is
 * larger than the screen.
 */
export function findBestWidgetPlacement(size: Size, preferred: Point | null, around: Surroundings): Rect | null {
  const anchors = around.main ? [around.main, ...around.tools] : around.tools;
  const [first, ...others] = anchors
    .flatMap((anchor) => buildSnapCandidates(anchor, size))
    .filter((slot) => rectWithinWorkArea(slot, around.workArea) && !anchors.some((taken) => rectsOverlap(slot, taken)));
  if (!first) return getWidgetOverlapFallback(size, preferred, around);
  if (!preferred) return first;
  const wanted = rectFromBounds({ ...preferred, ...size });
  return others.reduce(
    (best, slot) => (distanceBetweenRects(slot, wanted) < distanceBetweenRects(best, wanted) ? slot : best),
    first,
  );
}

function getWidgetOverlapFallback(
  { width, height }: Size,
  preferred: Point | null,
  { main, workArea }: Surroundings,
): Rect | null {
  if (width > workArea.width || height > workArea.height) return null;
  const beside = main ?? workArea;
  const mainIsRight = beside.x + beside.width / 2 >= workArea.x + workArea.width / 2;
  return {
    x: mainIsRight ? workArea.x : right(workArea) - width,
    y: clamp(Math.round((preferred ?? beside).y), workArea.y, bottom(workArea) - height),
    width,
    height,
  };
}
