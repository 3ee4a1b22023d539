import type { Rect, Size } from './types.ts';

export const right = (rect: Rect): number => rect.x + rect.width;
export const bottom = (rect: Rect): number => rect.y + rect.height;

export const sameSize = (a: Size, b: Size): boolean => a.width === b.width && a.height === b.height;
export const sameRect = (a: Rect, b: Rect): boolean => a.x === b.x && a.y === b.y && sameSize(a, b);

/** The area that both rectangles cover. Its size is zero when they do not overlap. */
export function intersection(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x);
  const y = Math.max(a.y, b.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(right(a), right(b)) - x),
    height: Math.max(0, Math.min(bottom(a), bottom(b)) - y),
  };
}

/** How much of a rectangle lies within an area, in square pixels. */
export function getVisibleArea(rect: Rect, area: Rect): number {
  const { width, height } = intersection(rect, area);
  return width * height;
}

/** The smallest rectangle that holds both. */
export function around(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, width: Math.max(right(a), right(b)) - x, height: Math.max(bottom(a), bottom(b)) - y };
}

/** Whole pixels; halves go up. */
export const rectFromBounds = (rect: Rect): Rect => mapRect(rect, (value) => value);

// X11 uses pixels of the screen, everything else those of a page, which may be larger.

export const screenPixels = (rect: Rect, scale: number): Rect => mapRect(rect, (value) => value * scale);
export const pagePixels = (rect: Rect, scale: number): Rect => mapRect(rect, (value) => value / scale);

function mapRect({ x, y, width, height }: Rect, change: (value: number) => number): Rect {
  const whole = (value: number) => Math.round(change(value));
  return { x: whole(x), y: whole(y), width: whole(width), height: whole(height) };
}

export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
