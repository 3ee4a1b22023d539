import type { Rect } from '../../platform/types.ts';

/** A part of a screen, as RGBA, row by row from the top. */
export interface Picture {
  place: Rect;
  pixels: Uint8Array;
}

export const pictureBytes = ({ width, height }: Rect): number => width * height * 4;

/** Copies an area that is part of both pictures. */
export function copyArea(from: Picture, to: Picture, area: Rect): void {
  const find = ({ place }: Picture, y: number) => ((y - place.y) * place.width + area.x - place.x) * 4;
  // If both pictures are as wide as the area, its rows are contiguous in memory.
  const isWhole = [from, to].every(({ place }) => place.width === area.width);
  const rows = isWhole ? area.height : 1;
  for (let y = area.y; y < area.y + area.height; y += rows) {
    const start = find(from, y);
    to.pixels.set(from.pixels.subarray(start, start + rows * area.width * 4), find(to, y));
  }
}

/** Returns the area's pixels, in the given memory if it is large enough. */
export function cutOut(from: Picture, area: Rect, memory?: ArrayBuffer): Uint8Array<ArrayBuffer> {
  const size = pictureBytes(area);
  const pixels = memory && memory.byteLength >= size ? new Uint8Array(memory, 0, size) : new Uint8Array(size);
  copyArea(from, { place: area, pixels }, area);
  return pixels;
}
