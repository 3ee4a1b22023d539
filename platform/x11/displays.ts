import type { Crtc, Geometry, RandR } from 'x11';
import { matchingDisplay } from '../matchingDisplay.ts';
import { pagePixels } from '../rects.ts';
import type { Display, Displays, Rect } from '../types.ts';
import { type AtomName, answer, readNumbers, type XConnection } from './connection.ts';
import { workAreas } from './workAreas.ts';

const NOWHERE: Rect = { x: 0, y: 0, width: 0, height: 0 };

interface Monitor {
  id: string;
  bounds: Rect;
}

/** Provides the current displays, and follows changes of monitors and panels. */
export async function followDisplays(x: XConnection): Promise<Displays> {
  const { client, root, atoms } = x;
  const randr = await answer<RandR>((done) => client.require('randr', done)).catch(() => null);

  const read = async () => {
    const [monitors, ofEach, [ofAll = NOWHERE]] = await Promise.all([
      readMonitors(x, randr),
      readRects(x, '_GTK_WORKAREAS_D0'),
      readRects(x, '_NET_WORKAREA'),
    ]);
    const bounds = monitors.map((monitor) => monitor.bounds);
    return { monitors, free: workAreas(bounds, ofEach, ofAll) };
  };
  let { monitors, free } = await read();
  const panels = [atoms._GTK_WORKAREAS_D0, atoms._NET_WORKAREA];
  client.on('event', async ({ wid, name, atom = 0 }) => {
    if (wid === root && (name === 'ConfigureNotify' || panels.includes(atom))) ({ monitors, free } = await read());
  });

  const toDisplay = ({ id, bounds }: Monitor, at: number): Display => ({
    id,
    bounds: pagePixels(bounds, x.scale),
    workArea: pagePixels(free[at] ?? bounds, x.scale),
    scaleFactor: x.scale,
  });
  const all = (): [Display, ...Display[]] => {
    const [first, ...others] = monitors;
    return [toDisplay(first, 0), ...others.map((monitor, at) => toDisplay(monitor, at + 1))];
  };
  return { all, primary: () => all()[0], matching: (rect) => matchingDisplay(all(), rect) };
}

async function readRects(x: XConnection, name: AtomName): Promise<Rect[]> {
  const numbers = await readNumbers(x, x.root, name);
  return Array.from({ length: numbers.length / 4 }, (_, at) => {
    const [left = 0, top = 0, width = 0, height = 0] = numbers.slice(at * 4);
    return { x: left, y: top, width, height };
  });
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
