import { connectSessionBus } from '../platform/dbus/bus.ts';
import { createNotices } from '../platform/dbus/notices.ts';

/**
 * Tells the user why there is no client to see. There may be no browser for a window either, so this is a notice on
 * the desktop.
 */
export async function tellFailure(reason: string, icon: string): Promise<void> {
  const bus = connectSessionBus();
  await createNotices(bus, 'Orvex Client', icon).show({ title: 'Orvex Client cannot start', body: reason });
  (await bus)?.close();
}
