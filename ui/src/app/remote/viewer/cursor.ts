import type { RdpFrameMessage } from '../../../../../contract/index.ts';

type Cursor = Extract<RdpFrameMessage, { type: 'cursor' }>;

/** The farthest that a browser lets the pointer's tip lie from the picture's corner. */
const FARTHEST_TIP = 31;

/** The other computer's pointer as a style. */
export function cursorStyle(cursor: Cursor): string {
  if (cursor.hidden) return 'none';
  const hasPicture = !cursor.isDefault && cursor.pixels && Number(cursor.w) > 0 && Number(cursor.h) > 0;
  return hasPicture ? rdpCursorToCss(cursor) : 'default';
}

export function rdpCursorToCss({ pixels, w, h, xhot, yhot }: Cursor): string {
  const tip = (value: unknown) => Math.min(FARTHEST_TIP, Math.max(0, Number(value) || 0));
  try {
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [Number(w), Number(h)];
    const image = new ImageData(new Uint8ClampedArray(pixels ?? []), canvas.width, canvas.height);
    canvas.getContext('2d')?.putImageData(image, 0, 0);
    return `url(${canvas.toDataURL('image/png')}) ${tip(xhot)} ${tip(yhot)}, default`;
  } catch {
    return 'default';
  }
}
