import { type Call, localStamp, type World } from './world.ts';

export function listNotifications({ store }: World, { json }: Call) {
  const count = Number(json.value) || 10;
  return { notifications: store.notifications.slice(-count), load_more: store.notifications.length > count };
}

export function deleteNotification({ store }: World, { json }: Call) {
  store.notifications = store.notifications.filter(({ id }) => id !== json.id);
  return { ok: true };
}

export function deleteAllNotifications({ store }: World) {
  store.notifications = [];
  return { ok: true };
}

/** Something happened that the user should hear of. */
export function notify({ store, clock, push }: World, type: string, message: string): void {
  const id = 1 + Math.max(0, ...store.notifications.map((other) => other.id));
  const notification = { id, notification_type: type, message, date: localStamp(clock.now()) };
  store.notifications.push(notification);
  push('vxrnetworksvpnstatus', { type: 'notification', notification });
}
