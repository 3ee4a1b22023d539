import type { Rect } from '../types.ts';
import { answer, eventMask, readProperty, type XConnection } from './connection.ts';

/**
 * The browser maps every window as soon as it has made it. Ours must stay unseen until their first paint, so
 * each new one is moved at once into a window that is never shown. There it loads and paints as usual.
 */
export interface Parking {
  /** The parked window that stands nearest to these bounds; waits for one when there is none. */
  claim(near: Rect): Promise<number>;
  /** Another browser takes the place of the one whose windows came so far. */
  changeBrowser(): void;
}

export function parkNewWindows(connection: XConnection, windowClass: string): Parking {
  const { client, root, atoms, programMask } = connection;
  const parked = new Set<number>();
  const claims: (() => void)[] = [];
  const undecided = new Set<number>();
  let browser: number | undefined;

  const garage = client.AllocID();
  client.CreateWindow(garage, root, -10, -10, 1, 1, 0, 0, 0, 0, { overrideRedirect: true });
  client.on('event', (event) => {
    if (event.name === 'CreateNotify' && event.parent === root && !event.overrideRedirect) {
      if (browser !== undefined && (event.wid & programMask) !== browser) return;
      undecided.add(event.wid);
      client.ChangeWindowAttributes(event.wid, { eventMask: eventMask.property });
      void decide(event.wid);
    } else if (event.name === 'PropertyNotify' && event.atom === atoms.WM_WINDOW_ROLE) {
      void decide(event.wid);
    } else if (event.name === 'DestroyNotify') {
      undecided.delete(event.wid);
      parked.delete(event.wid);
    }
  });

  async function decide(window: number) {
    const [name, role] = await Promise.all([
      readProperty(connection, window, 'WM_CLASS'),
      readProperty(connection, window, 'WM_WINDOW_ROLE'),
    ]);
    // Without a class it is too early to tell; without a role it is a dialog or a helper of the browser.
    if (name.length === 0 || !undecided.has(window)) return;
    if (!name.includes(windowClass)) {
      undecided.delete(window);
      client.ChangeWindowAttributes(window, { eventMask: 0 });
      return;
    }
    if (role.length === 0) return;
    browser = window & programMask;
    undecided.delete(window);
    client.ChangeWindowAttributes(window, { eventMask: eventMask.structure | eventMask.property });
    client.ReparentWindow(window, garage, 0, 0);
    parked.add(window);
    claims.shift()?.();
  }

  return {
    changeBrowser() {
      browser = undefined;
    },
    async claim(near) {
      while (parked.size === 0) await new Promise<void>((resolve) => claims.push(resolve));
      const places = await Promise.all([...parked].map(async (window) => ({ window, away: await distance(window) })));
      const best = places.reduce((a, b) => (b.away < a.away ? b : a));
      parked.delete(best.window);
      return best.window;

      async function distance(window: number): Promise<number> {
        const at = await answer<{ xPos: number; yPos: number; width: number; height: number }>((done) =>
          client.GetGeometry(window, done),
        ).catch(() => null);
        if (!at) return Number.POSITIVE_INFINITY;
        return (
          Math.abs(at.xPos - near.x) +
          Math.abs(at.yPos - near.y) +
          Math.abs(at.width - near.width) +
          Math.abs(at.height - near.height)
        );
      }
    },
  };
}
