import type { RdpFrameMessage } from '../../../../../contract/index.ts';

type Cursor = Extract<RdpFrameMessage, { type: 'cursor' }>;

/** The largest coordinate of the hot spot in a cursor of the usual size. Larger cursors can point with any pixel. */
const MAX_HOT_SPOT = 31;

/** The other computer's pointer as a CSS cursor. */
export function cursorStyle(cursor: Cursor): string {
  if (cursor.hidden) return 'none';
  const hasPicture = !cursor.isDefault && cursor.pixels && Number(cursor.w) > 0 && Number(cursor.h) > 0;
  return hasPicture ? rdpCursorToCss(cursor) : 'default';
}

function rdpCursorToCss({ pixels, w, h, xhot, yhot }: Cursor): string {
  const hotSpot = (value: unknown, size: unknown) =>
    Math.min(Math.max(MAX_HOT_SPOT, Number(size) - 1), Math.max(0, Number(value) || 0));
  try {
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [Number(w), Number(h)];
    const image = new ImageData(new Uint8ClampedArray(pixels ?? []), canvas.width, canvas.height);
    canvas.getContext('2d')?.putImageData(image, 0, 0);
    return `url(${canvas.toDataURL('image/png')}) ${hotSpot(xhot, w)} ${hotSpot(yhot, h)}, default`;
  } catch {
    return 'default';
  }
}
