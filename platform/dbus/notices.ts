import { pathToFileURL } from 'node:url';
import type { Notice, Notices } from '../types.ts';
import type { Bus } from './bus.ts';

const SERVER = {
  service: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
const ANY_TIME = -1;

export function createNotices(session: Promise<Bus | null>, appName: string, appIcon: string): Notices {
  const clicks = new Map<number, () => void>();
  let supported = false;
  let readsMarkup = false;

  async function ask(bus: Bus): Promise<void> {
    const capabilities = await bus.call(SERVER, 'GetCapabilities');
    supported = true;
    readsMarkup = Array.isArray(capabilities) && capabilities.includes('body-markup');
  }

  const server = session.then(async (bus) => {
    if (!bus) return null;
    bus.listen({ interface: SERVER.interface, member: 'ActionInvoked' }, ([id]) => clicks.get(Number(id))?.());
    bus.listen({ interface: SERVER.interface, member: 'NotificationClosed' }, ([id]) => clicks.delete(Number(id)));
    // While a session begins, the client may be there first.
    bus.follow(SERVER.service, (present) => {
      if (present) ask(bus).catch(() => {});
    });
    // Asking also has the bus start a server that is installed and not running yet.
    await ask(bus).catch(() => {});
    return bus;
  });

  return {
    get supported() {
      return supported;
    },
    show: (notice) => server.then((bus) => (bus ? send(bus, notice) : undefined)).catch(() => {}),
  };

  async function send(bus: Bus, { title, body, icon = appIcon, onClick }: Notice) {
    const text = readsMarkup ? body.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;') : body;
    // The action named "default" is a click on the notice itself, and shows no button.
    const actions = onClick ? ['default', ''] : [];
    const hints = [['image-path', ['s', pathToFileURL(icon).href]]];
    const id = await bus.call(
      SERVER,
      'Notify',
      'susssasa{sv}i',
      appName,
      0,
      icon,
      title,
      text,
      actions,
      hints,
      ANY_TIME,
    );
    if (onClick) clicks.set(Number(id), onClick);
  }
}
