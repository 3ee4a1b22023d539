import { bottom, clamp, intersection, right } from '../../platform/rects.ts';
import type { Rect, Size } from '../../platform/types.ts';
import { numberOf, recordOf } from '../fields.ts';
import { type SavedPlace, savedPlace, savedScale } from './savedPlace.ts';

export const APP_WINDOW_WIDTH = 500;
export const APP_WINDOW_HEIGHT = 600;
const APP_WINDOW_EXPANDED_WIDTH = 880;
const APP_WINDOW_EXPANDED_HEIGHT = 640;
/** The distance from the edges of the screen. */
const APP_WINDOW_MARGIN = 16;
/** The least visible width of a saved position: a narrow strip has no room to drag the window by. */
const RESTORABLE_WIDTH = 120;
/** Its least visible area, in square pixels. */
const RESTORABLE_AREA = 120 * 120;

export function mainWindowSize(expanded: boolean): Size {
  return expanded
    ? { width: APP_WINDOW_EXPANDED_WIDTH, height: APP_WINDOW_EXPANDED_HEIGHT }
    : { width: APP_WINDOW_WIDTH, height: APP_WINDOW_HEIGHT };
}

/** The size, reduced if the work area is too small for it. */
export function sizeWithin({ width, height }: Size, workArea: Rect): Size {
  return {
    width: Math.min(width, workArea.width - 2 * APP_WINDOW_MARGIN),
    height: Math.min(height, workArea.height - 2 * APP_WINDOW_MARGIN),
  };
}

/** Validates a saved position. The size always depends on the layout. */
export function normalizeMainWindowBounds(value: unknown, expanded: boolean): SavedPlace | null {
  const saved = recordOf(value);
  const x = numberOf(saved?.x, Number.NaN);
  const y = numberOf(saved?.y, Number.NaN);
  if (Number.isNaN(x) || Number.isNaN(y)) return null;
  return savedPlace({ x: Math.round(x), y: Math.round(y), ...mainWindowSize(expanded) }, savedScale(saved));
}

export function isRestorableMainWindowBounds(bounds: Rect, workAreas: Rect[]): boolean {
  return workAreas.some((workArea) => {
    const { width, height } = intersection(bounds, workArea);
    return width >= RESTORABLE_WIDTH && width * height >= RESTORABLE_AREA;
  });
}

/** The bottom right corner, so that there is room for tool windows on the left. */
export function defaultMainWindowBounds(workArea: Rect, { width, height }: Size): Rect {
  return {
    x: Math.max(workArea.x + APP_WINDOW_MARGIN, right(workArea) - width - APP_WINDOW_MARGIN),
    y: Math.max(workArea.y + APP_WINDOW_MARGIN, bottom(workArea) - height - APP_WINDOW_MARGIN),
    width,
    height,
  };
}

/** Resizes the window while keeping its top edge and horizontal centre, and small gaps to the edges of the screen. */
export function mainWindowBoundsAtSize(current: Rect, { width, height }: Size, workArea: Rect): Rect {
  const gap = (space: number) => clamp(space, 0, APP_WINDOW_MARGIN);
  const left = workArea.x + gap(current.x - workArea.x);
  const top = workArea.y + gap(current.y - workArea.y);
  const mostRight = right(workArea) - gap(right(workArea) - right(current));
  const mostBottom = bottom(workArea) - gap(bottom(workArea) - bottom(current));
  const centred = Math.round(current.x + current.width / 2 - width / 2);
  return {
    x: clamp(centred, left, Math.max(left, mostRight - width)),
    y: clamp(current.y, top, Math.max(top, mostBottom - height)),
    width,
    height,
  };
}
