import type { World } from './world.ts';

export const NOTHING_NEWER = '1.0.0';

const INSTALLATION: [afterDownload: number, event_type: string, message: string][] = [
  [600, 'status', 'Ready to extract'],
  [1800, 'status', 'Installing the update'],
  [3200, 'update', 'Restarting Orvex Client'],
];

export const checkUpdate = ({ store }: World) => ({ version: store.offeredVersion });

/** Downloads for eight seconds, installs, and ends with the pages loaded afresh. */
export function startUpdate(world: World) {
  const { clock, store } = world;
  const report = (fields: Record<string, unknown>) => world.push('vxrnetworks', { update_download: true, ...fields });
  let percent = 0;
  let stop = clock.after(500, download);

  function download() {
    percent += 6.25;
    report({ event_type: 'download_progress', percent, speed: 9 + 3 * Math.sin(percent / 9) });
    if (percent < 100) {
      stop = clock.after(500, download);
      return;
    }
    world.cancelUpdate = null;
    for (const [after, event_type, message] of INSTALLATION) {
      clock.after(after, () => report({ event_type, message }));
    }
    clock.after(5000, () => {
      store.offeredVersion = NOTHING_NEWER;
      world.push('vxrnetworksvpnstatus', { type: 'page_refresh' });
    });
  }

  world.cancelUpdate = () => {
    stop();
    world.cancelUpdate = null;
    report({ event_type: 'cancelled', message: 'The update was cancelled.' });
  };
  return { status: 'started', message: '' };
}

export function cancelUpdate({ cancelUpdate }: World) {
  if (!cancelUpdate) return { cancelled: false, status: 'too-late', message: 'The update is already being installed.' };
  cancelUpdate();
  return { cancelled: true };
}
