import type { Crtc, Geometry, RandR } from 'x11';
import { intersection, matchingDisplay } from '../matchingDisplay.ts';
import type { Display, Displays, Rect } from '../types.ts';
import { answer, readNumbers, type XConnection } from './connection.ts';
import { pagePixels } from './pixels.ts';

interface Monitor {
  id: string;
  bounds: Rect;
}

/** The displays as they are now; a change of screens or panels is taken over as it happens. */
export async function followDisplays(x: XConnection): Promise<Displays> {
  const { client, root, atoms, scale } = x;
  const randr = await answer<RandR>((done) => client.require('randr', done)).catch(() => null);

  const read = async () => {
    const [monitors, [left = 0, top = 0, width = 0, height = 0]] = await Promise.all([
      readMonitors(x, randr),
      readNumbers(x, root, '_NET_WORKAREA'),
    ]);
    return { monitors, free: { x: left, y: top, width, height } };
  };
  let { monitors, free } = await read();
  client.on('event', async (event) => {
    if (event.wid !== root || (event.name !== 'ConfigureNotify' && event.atom !== atoms._NET_WORKAREA)) return;
    ({ monitors, free } = await read());
  });

  const toDisplay = ({ id, bounds }: Monitor): Display => {
    const workArea = intersection(bounds, free);
    return {
      id,
      bounds: pagePixels(bounds, scale),
      // Without a window manager nobody keeps anything free.
      workArea: pagePixels(workArea.width * workArea.height > 0 ? workArea : bounds, scale),
      scaleFactor: scale,
    };
  };
  const all = (): [Display, ...Display[]] => {
    const [first, ...others] = monitors;
    return [toDisplay(first), ...others.map(toDisplay)];
  };
  return { all, primary: () => all()[0], matching: (rect) => matchingDisplay(all(), rect) };
}

/** The primary one first. */
async function readMonitors({ client, root }: XConnection, randr: RandR | null): Promise<[Monitor, ...Monitor[]]> {
  const whole = await answer<Geometry>((done) => client.GetGeometry(root, done));
  const screen = { id: 'screen', bounds: { x: 0, y: 0, width: whole.width, height: whole.height } };
  if (!randr) return [screen];

  const [primary, { crtcs, config_timestamp: time }] = await Promise.all([
    answer<number>((done) => randr.GetOutputPrimary(root, done)),
    answer<{ crtcs: number[]; config_timestamp: number }>((done) => randr.GetScreenResourcesCurrent(root, done)),
  ]);
  const all = await Promise.all(crtcs.map((crtc) => answer<Crtc>((done) => randr.GetCrtcInfo(crtc, time, done))));
  const [first, ...others] = all
    .filter(({ mode }) => mode !== 0)
    .sort((a, b) => Number(b.output.includes(primary)) - Number(a.output.includes(primary)))
    .map(({ output, x, y, width, height }) => ({ id: String(output[0]), bounds: { x, y, width, height } }));
  return first ? [first, ...others] : [screen];
}
