import type { Rect } from '../../platform/types.ts';

/** A part of a screen, as RGBA, row by row from the top. */
export interface Picture {
  place: Rect;
  pixels: Uint8Array;
}

export const pictureBytes = ({ width, height }: Rect): number => width * height * 4;

/** Copies an area that both pictures have. */
export function copyArea(from: Picture, to: Picture, area: Rect): void {
  const find = ({ place }: Picture, y: number) => ((y - place.y) * place.width + area.x - place.x) * 4;
  // Where both are as wide as the area, its rows lie one after the other.
  const isWhole = [from, to].every(({ place }) => place.width === area.width);
  const rows = isWhole ? area.height : 1;
  for (let y = area.y; y < area.y + area.height; y += rows) {
    const start = find(from, y);
    to.pixels.set(from.pixels.subarray(start, start + rows * area.width * 4), find(to, y));
  }
}

/** The area's pixels, written into this memory where it is large enough. */
export function cutOut(from: Picture, area: Rect, memory?: ArrayBuffer): Uint8Array<ArrayBuffer> {
  const size = pictureBytes(area);
  const pixels = memory && memory.byteLength >= size ? new Uint8Array(memory, 0, size) : new Uint8Array(size);
  copyArea(from, { place: area, pixels }, area);
  return pixels;
}

/** The smallest area that holds both. */
export function around(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  const right = Math.max(a.x + a.width, b.x + b.width);
  const bottom = Math.max(a.y + a.height, b.y + b.height);
  return { x, y, width: right - x, height: bottom - y };
}
