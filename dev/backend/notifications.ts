import type { BackendNotification, NotificationCalls } from '../../contract/endpoints/notifications.ts';
import type { Routes, Scene } from './feature.ts';
import { localStamp, type World } from './world.ts';

/** Oldest first. */
export const stored = (now: number) => manyNotifications(now, 4);

export const scenes = {
  noAccount: { store: () => ({ notifications: [] }) },
  busy: { store: (now: number) => ({ notifications: manyNotifications(now, 64) }) },
} satisfies Record<string, Scene>;

export const routes: Routes<NotificationCalls> = {
  'POST /get_notifications': ({ store }, { json: { value: count } }) => ({
    notifications: store.notifications.slice(-count),
    load_more: store.notifications.length > count,
  }),
  'POST /delete_notification'({ store }, { json }) {
    store.notifications = store.notifications.filter(({ id }) => id !== json.id);
  },
  'POST /delete_all_notifications'({ store }) {
    store.notifications = [];
  },
};

export const control = (world: World) => ({
  add: (type: string, message: string) => notify(world, type, message),
});

/** Adds a notification and pushes it. */
export function notify({ store, clock, push }: World, type: string, message: string): void {
  const id = 1 + Math.max(0, ...store.notifications.map((other) => other.id));
  const notification = { id, notification_type: type, message, date: localStamp(clock.now()) };
  store.notifications.push(notification);
  push('vxrnetworksvpnstatus', { type: 'notification', notification });
}

const MESSAGES: [type: string, message: string][] = [
  ['info', 'A new access profile is available for you: Field office.'],
  ['success', 'Connection successful.'],
  ['warning', 'The gateway Madrid is under maintenance tonight from 22:00 to 23:30. Connections over it will end.'],
  ['error', 'Connection failed: the gateway did not answer.'],
  ['success', 'The protection rules are up to date.'],
];

/** Oldest first; the newest one is a few minutes old. */
function manyNotifications(now: number, count: number): BackendNotification[] {
  return Array.from({ length: count }, (_, index) => {
    const [notification_type, message] = MESSAGES[index % MESSAGES.length] ?? ['info', ''];
    const age = 600_000 + (count - 1 - index) ** 2 * 2_700_000;
    return { id: index + 1, notification_type, message, date: localStamp(now - age) };
  });
}
