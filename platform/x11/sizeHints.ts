import type { Rect, Size } from '../types.ts';

const flag = { userPosition: 1, programSize: 8, minSize: 16, maxSize: 32, gravity: 512 };
/** Positions refer to the page itself, not to the frame around it. */
export const STATIC_GRAVITY = 10;

/** The hints to the window manager about a window's position and possible sizes. */
export function sizeHints(bounds: Rect, hasPlace: boolean, minSize: Size | undefined, fixedSize: boolean): Buffer {
  const least = fixedSize ? bounds : minSize;
  const hints = new Uint32Array(18);
  hints[0] =
    flag.programSize |
    flag.gravity |
    (hasPlace ? flag.userPosition : 0) |
    (least ? flag.minSize : 0) |
    (fixedSize ? flag.maxSize : 0);
  hints.set([bounds.x, bounds.y, bounds.width, bounds.height], 1);
  if (least) hints.set([least.width, least.height], 5);
  if (fixedSize) hints.set([bounds.width, bounds.height], 7);
  hints[17] = STATIC_GRAVITY;
  return Buffer.from(hints.buffer);
}
