import type { Rect } from '../types.ts';

// The display counts in pixels of the screen, everybody else in those of a page, of which one may take several.

export const screenPixels = (rect: Rect, scale: number): Rect => mapRect(rect, (value) => Math.round(value * scale));
export const pagePixels = (rect: Rect, scale: number): Rect => mapRect(rect, (value) => Math.round(value / scale));

function mapRect({ x, y, width, height }: Rect, change: (value: number) => number): Rect {
  return { x: change(x), y: change(y), width: change(width), height: change(height) };
}
