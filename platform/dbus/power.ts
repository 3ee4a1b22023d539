import { createSignal } from '../signal.ts';
import type { Platform } from '../types.ts';
import type { Bus } from './bus.ts';

const LOGIN = {
  service: 'org.freedesktop.login1',
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
};
const SCREEN_LOCKS = [
  'org.freedesktop.ScreenSaver',
  'org.gnome.ScreenSaver',
  'org.cinnamon.ScreenSaver',
  'org.mate.ScreenSaver',
  'org.xfce.ScreenSaver',
];

export function followPower(session: Promise<Bus | null>, system: Promise<Bus | null>): Platform['power'] {
  const resumed = createSignal();
  const unlocked = createSignal();

  void system.then(async (bus) => {
    if (!bus) return;
    bus.listen(
      { interface: LOGIN.interface, member: 'PrepareForSleep' },
      ([falling]) => falling === false && resumed.raise(),
    );
    const own = await bus.call(LOGIN, 'GetSessionByPID', 'u', process.pid).catch(() => null);
    bus.listen(
      { interface: 'org.freedesktop.login1.Session', member: 'Unlock' },
      (_, path) => path === own && unlocked.raise(),
    );
  });
  void session.then((bus) => {
    for (const name of SCREEN_LOCKS)
      bus?.listen({ interface: name, member: 'ActiveChanged' }, ([locked]) => locked === false && unlocked.raise());
  });

  return { onResume: resumed.subscribe, onUnlock: unlocked.subscribe };
}
