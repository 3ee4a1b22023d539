import { clamp, rectFromBounds } from '../../platform/rects.ts';
import type { Display, Rect, Size } from '../../platform/types.ts';
import { numberOf, recordOf } from '../fields.ts';

/**
 * Where a window stood, in a file. A page's pixels are larger on a desktop that draws larger: so the scale that the
 * place was measured at goes with it, unless that is 1.
 */
export type SavedPlace = Rect & { scale?: number };

export const savedPlace = (place: Rect, scale: number): SavedPlace => (scale === 1 ? place : { ...place, scale });

export const savedScale = (saved: unknown): number => numberOf(recordOf(saved)?.scale, 0) || 1;

/** The same part of the screen, in the pixels of another scale. */
export function atScale({ x, y, width, height }: Rect, from: number, to: number): Rect {
  const ratio = from / to;
  return rectFromBounds({ x: x * ratio, y: y * ratio, width: width * ratio, height: height * ratio });
}

/**
 * Where a window goes that stood at `place` when the desktop drew at another scale. It keeps its share of the room
 * on either side, so that a laptop that is docked and undocked has it back where it was.
 */
export function rescaledPlace(place: Rect, scale: number, { width, height }: Size, display: Display): Rect {
  const { workArea, scaleFactor } = display;
  const before = atScale(workArea, scaleFactor, scale);
  const share = (at: number, room: number) => (room > 0 ? clamp(at / room, 0, 1) : 0);
  const across = share(place.x - before.x, before.width - place.width);
  const down = share(place.y - before.y, before.height - place.height);
  return rectFromBounds({
    x: workArea.x + across * (workArea.width - width),
    y: workArea.y + down * (workArea.height - height),
    width,
    height,
  });
}
