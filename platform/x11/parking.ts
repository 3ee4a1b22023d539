import type { Rect } from '../types.ts';
import { answer, eventMask, readProperty, type XConnection } from './connection.ts';

/**
 * Hides new windows until their first paint. The browser shows every window as soon as it is created, so each new one
 * is immediately moved into an invisible parent window. There it loads and paints as usual.
 */
export interface Parking {
  /** Takes the parked window with the most similar bounds, and waits for one if there is none. */
  claim(near: Rect): Promise<number>;
  /** Hides a window permanently, even from programs that list all windows. */
  bury(window: number): void;
}

/** The roles of browser windows with pages. Dialogs, such as the one to choose a file, are not parked. */
const PAGE_ROLES = ['browser', 'pop-up'];

export function parkNewWindows(connection: XConnection, windowClass: string): Parking {
  const { client, root, atoms, composite } = connection;
  const parked = new Set<number>();
  const claims: (() => void)[] = [];
  const undecided = new Set<number>();

  const garage = client.AllocID();
  client.CreateWindow(garage, root, -10, -10, 1, 1, 0, 0, 0, 0, { overrideRedirect: true });
  if (composite) {
    composite.RedirectSubwindows(garage, composite.Redirect.Manual);
    client.MapWindow(garage);
  }
  client.on('event', (event) => {
    if (event.name === 'CreateNotify' && event.parent === root && !event.overrideRedirect) {
      consider(event.wid);
    } else if (event.name === 'PropertyNotify' && event.atom === atoms.WM_WINDOW_ROLE) {
      void decide(event.wid);
    } else if (event.name === 'DestroyNotify') {
      undecided.delete(event.wid);
      parked.delete(event.wid);
    }
  });

  void considerEarlier(root);
  /** The browser's first window may already exist, possibly inside the frame of a window manager. */
  async function considerEarlier(parent: number) {
    const { children } = await answer<{ children: number[] }>((done) => client.QueryTree(parent, done)).catch(() => ({
      children: [],
    }));
    for (const window of children) {
      consider(window);
      if (parent === root) void considerEarlier(window);
    }
  }

  function consider(window: number) {
    undecided.add(window);
    client.ChangeWindowAttributes(window, { eventMask: eventMask.property });
    void decide(window);
  }

  async function decide(window: number) {
    const [name, role] = await Promise.all([
      readProperty(connection, window, 'WM_CLASS'),
      readProperty(connection, window, 'WM_WINDOW_ROLE'),
    ]);
    // Wait until the window has a class and a role. Some of the browser's internal windows never get a role.
    if (name.length === 0 || !undecided.has(window)) return;
    const isOfBrowser = name.includes(windowClass);
    if (isOfBrowser && role.length === 0) return;
    undecided.delete(window);
    if (!isOfBrowser || !PAGE_ROLES.includes(role.toString())) {
      client.ChangeWindowAttributes(window, { eventMask: 0 });
      return;
    }
    client.ChangeWindowAttributes(window, { eventMask: eventMask.structure | eventMask.property });
    client.ReparentWindow(window, garage, 0, 0);
    parked.add(window);
    claims.shift()?.();
  }

  return {
    bury: (window) => client.UnmapWindow(window),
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
