import { connectSessionBus } from '../platform/dbus/bus.ts';
import { createNotices } from '../platform/dbus/notices.ts';

/** Tells the user why the client did not open, in a desktop notice, because there may be no browser for a window. */
export async function tellFailure(reason: string, icon: string): Promise<void> {
  const bus = connectSessionBus();
  await createNotices(bus, 'Orvex Client', icon).show({ title: 'Orvex Client cannot start', body: reason });
  (await bus)?.close();
}
