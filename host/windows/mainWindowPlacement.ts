import { bottom, clamp, getVisibleArea, right } from '../../platform/rects.ts';
import type { Rect, Size } from '../../platform/types.ts';
import { numberOf, recordOf } from '../fields.ts';
import { type SavedPlace, savedPlace, savedScale } from './savedPlace.ts';

export const APP_WINDOW_WIDTH = 500;
export const APP_WINDOW_HEIGHT = 600;
const APP_WINDOW_EXPANDED_WIDTH = 880;
const APP_WINDOW_EXPANDED_HEIGHT = 640;
/** Kept free at the edges of the default place. */
const APP_WINDOW_MARGIN = 16;
/** The least that one display must show of a saved place. */
const RESTORABLE_AREA = 120 * 120;

export function mainWindowSize(expanded: boolean): Size {
  return expanded
    ? { width: APP_WINDOW_EXPANDED_WIDTH, height: APP_WINDOW_EXPANDED_HEIGHT }
    : { width: APP_WINDOW_WIDTH, height: APP_WINDOW_HEIGHT };
}

/** As much of the size as the work area has room for. */
export function sizeWithin({ width, height }: Size, workArea: Rect): Size {
  return {
    width: Math.min(width, workArea.width - 2 * APP_WINDOW_MARGIN),
    height: Math.min(height, workArea.height - 2 * APP_WINDOW_MARGIN),
  };
}

/** A saved place at the layout's own size, whatever size was saved with it. */
export function normalizeMainWindowBounds(value: unknown, expanded: boolean): SavedPlace | null {
  const saved = recordOf(value);
  const x = numberOf(saved?.x, Number.NaN);
  const y = numberOf(saved?.y, Number.NaN);
  if (Number.isNaN(x) || Number.isNaN(y)) return null;
  return savedPlace({ x: Math.round(x), y: Math.round(y), ...mainWindowSize(expanded) }, savedScale(saved));
}

export function isRestorableMainWindowBounds(bounds: Rect, workAreas: Rect[]): boolean {
  return workAreas.some((workArea) => getVisibleArea(bounds, workArea) >= RESTORABLE_AREA);
}

/** The bottom right corner, which leaves the tool windows room on the left. */
export function defaultMainWindowBounds(workArea: Rect, { width, height }: Size): Rect {
  return {
    x: Math.max(workArea.x + APP_WINDOW_MARGIN, right(workArea) - width - APP_WINDOW_MARGIN),
    y: Math.max(workArea.y + APP_WINDOW_MARGIN, bottom(workArea) - height - APP_WINDOW_MARGIN),
    width,
    height,
  };
}

/** Keeps the top edge, the horizontal centre and the gaps to the work area's edges, up to the margin. */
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
