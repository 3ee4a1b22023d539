import { intersection, sameSize } from '../rects.ts';
import type { Rect, Size } from '../types.ts';

/**
 * The area of each display without panels, the primary display first. Some desktops provide one area per display,
 * others only a combined one. The latter is applied to the primary display, which usually has the panels.
 */
export function workAreas(displays: Rect[], ofEach: Rect[], ofAll: Rect, desktop: Size): Rect[] {
  const hasSize = ({ width, height }: Rect) => width * height > 0;
  return displays.map((display, at) => {
    const own = ofEach.map((area) => intersection(display, area)).find(hasSize);
    // After a change of its scale, KDE gives both the same wrong size until it has placed its panels.
    const shared = at === 0 && !sameSize(ofAll, desktop) ? intersection(display, ofAll) : display;
    // Without a window manager, the whole display is available.
    return own ?? (hasSize(shared) ? shared : display);
  });
}
