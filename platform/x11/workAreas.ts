import { intersection } from '../rects.ts';
import type { Rect } from '../types.ts';

/**
 * The area of each display without panels, the primary display first. Some desktops provide one area per display,
 * others only a combined one. The latter is applied to the primary display, which usually has the panels.
 */
export function workAreas(displays: Rect[], ofEach: Rect[], ofAll: Rect): Rect[] {
  const hasSize = ({ width, height }: Rect) => width * height > 0;
  return displays.map((display, at) => {
    const own = ofEach.map((area) => intersection(display, area)).find(hasSize);
    const shared = at === 0 ? intersection(display, ofAll) : display;
    // Without a window manager, the whole display is available.
    return own ?? (hasSize(shared) ? shared : display);
  });
}
