import type { Session } from './devtools.ts';
import { decodePicture, type Picture } from './picture.ts';
import type { Popups } from './popups.ts';
import type { Events } from './signal.ts';
import type { WindowEvents } from './types.ts';
import type { ShapePart, XWindow } from './x11/window.ts';

const REPORTER = 'reportChange';
const WORLD = 'shape';
/** Reports changes of elements and attributes. Changes of text do not affect the outline. */
const WATCH = `new MutationObserver(() => ${REPORTER}('')).observe(document, { childList: true, attributes: true, subtree: true })`;

/**
 * The browser does not support transparent windows. Instead, the window is reduced to the shape that its page paints,
 * so that the desktop is visible and clickable everywhere else.
 */
export function keepPaintedShape(session: Session, popups: Popups, xWindow: XWindow, events: Events<WindowEvents>) {
  let changed = false;
  let cutting = false;
  const cut = async () => {
    const { data } = await session.send('Page.captureScreenshot', { format: 'png' });
    await xWindow.setShape(opaqueParts(await decodePicture(popups, data)));
  };
  const update = async () => {
    changed = true;
    if (cutting) return;
    cutting = true;
    // Repeat if the page has changed while the picture was being taken.
    while (changed) {
      changed = false;
      await cut().catch(() => {});
    }
    cutting = false;
  };

  session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });
  session.tell('Runtime.addBinding', { name: REPORTER, executionContextName: WORLD });
  session.tell('Page.addScriptToEvaluateOnNewDocument', { source: WATCH, worldName: WORLD });
  session.on('Runtime.bindingCalled', ({ name }) => name === REPORTER && void update());
  events.on('ready-to-show', update);
  events.on('resized', update);
  // The browser resets the shape of a window whenever it moves.
  events.on('moved', update);
}

/** The opaque parts of each row of a picture. */
function opaqueParts({ width, height, argb }: Picture): ShapePart[] {
  const parts: ShapePart[] = [];
  const isOpaque = (x: number, y: number) => x < width && argb[(y * width + x) * 4 + 3] === 255;
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (!isOpaque(x, y)) continue;
      const start = x;
      while (isOpaque(x, y)) x += 1;
      parts.push([start, y, x - start, 1]);
    }
  }
  return parts;
}
