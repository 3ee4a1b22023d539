import { intersection } from '../rects.ts';
import type { Rect } from '../types.ts';

/**
 * What the panels leave free of each display, the primary one first. Some desktops say so for each; the others name
 * one area for all, without the panel's height on every display: it is taken from the primary one, where panels are.
 */
export function workAreas(displays: Rect[], ofEach: Rect[], ofAll: Rect): Rect[] {
  const hasSize = ({ width, height }: Rect) => width * height > 0;
  return displays.map((display, at) => {
    const own = ofEach.map((area) => intersection(display, area)).find(hasSize);
    const shared = at === 0 ? intersection(display, ofAll) : display;
    // Without a window manager nobody keeps anything free.
    return own ?? (hasSize(shared) ? shared : display);
  });
}
