/*
 * Simulates the client's own update from the check to the page reload. The check reads the offered
 * version from the store, and the start route sets off a chain of timers on the world's clock that
 * push progress to the pages. The cancel function in the running state links the two other routes:
 * it is there while a download runs and null otherwise.
 */
import type { UpdateCalls } from '../../contract/endpoints/updates.ts';
import { delay } from '../../ui/src/app/clock.ts';
import type { Routes, Scene } from './feature.ts';
import type { World } from './world.ts';

const NOTHING_NEWER = '1.0.0';

const INSTALLATION: [afterDownload: number, event_type: string, message: string][] = [
  [600, 'status', 'Ready to extract'],
  [1800, 'status', 'Installing the update'],
  [3200, 'update', 'Restarting Orvex Client'],
];

/** The newest version that the update server offers. */
export const stored = () => ({ offered: NOTHING_NEWER });

/** Cancels the current download. */
export const running = (): { cancel: (() => void) | null } => ({ cancel: null });

export const scenes = { update: { store: () => ({ updates: { offered: '1.1.0' } }) } } satisfies Record<string, Scene>;

export const routes: Routes<UpdateCalls> = {
  async 'GET /check_update'({ store, clock }) {
    await delay(700, clock);
    return { version: store.updates.offered };
  },
  'GET /start_update'(world) {
    startUpdate(world);
    return { status: 'started' };
  },
  'GET /cancel_update'({ running: { updates } }) {
    if (!updates.cancel) {
      return { cancelled: false, status: 'too-late', message: 'The update is already being installed.' };
    }
    updates.cancel();
    return { cancelled: true };
  },
};

/** Simulates a download of eight seconds and the installation, after which the pages are reloaded. */
function startUpdate(world: World): void {
  const { clock, store, running } = world;
  const report = (fields: Record<string, unknown>) => world.push('vxrnetworks', { update_download: true, ...fields });
  let percent = 0;
  let stop = clock.after(500, download);

  // Each step adds 6.25 and plans the next one, so 16 steps of 500 ms reach exactly 100.
  function download() {
    percent += 6.25;
    report({ event_type: 'download_progress', percent, speed: 9 + 3 * Math.sin(percent / 9) });
    if (percent < 100) {
      stop = clock.after(500, download);
      return;
    }
    // Cleared before the installation timers are set, since those can't be stopped: from here on
    // the cancel route answers too-late.
    running.updates.cancel = null;
    for (const [after, event_type, message] of INSTALLATION) {
      clock.after(after, () => report({ event_type, message }));
    }
    clock.after(5000, () => {
      // Reset before the refresh, so that a reloaded page that checks again is offered 1.0.0.
      store.updates.offered = NOTHING_NEWER;
      world.push('vxrnetworksvpnstatus', { type: 'page_refresh' });
    });
  }

  running.updates.cancel = () => {
    // Each download step replaces stop, so this call withdraws the step that is pending now.
    stop();
    running.updates.cancel = null;
    report({ event_type: 'cancelled', message: 'The update was cancelled.' });
  };
}
