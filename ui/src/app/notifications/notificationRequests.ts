import { asRecord, fetchEndpoint, secretHeaders } from '../requests.ts';
import { type NotificationItem, normalizeNotification } from './notification.ts';

export const NOTIFICATIONS_PAGE_SIZE = 10;

export interface NotificationsAnswer {
  /** Newest first. */
  notifications: NotificationItem[];
  /** The backend holds more than were asked for. */
  loadMore: boolean;
}

/** A number of notifications to ask for; 0 when none was meant. */
export const notificationCount = (count: unknown): number => {
  const number = Number(count);
  return number && Number.isFinite(number) ? Math.max(1, Math.floor(number)) : 0;
};

export async function fetchNotifications(count = NOTIFICATIONS_PAGE_SIZE): Promise<NotificationsAnswer> {
  const value = notificationCount(count) || NOTIFICATIONS_PAGE_SIZE;
  const body = asRecord(await post('/get_notifications', { value }));
  const raw = Array.isArray(body?.notifications) ? body.notifications : [];
  const notifications = raw.map(normalizeNotification).filter((item) => item !== null);
  return { notifications: notifications.reverse(), loadMore: String(body?.load_more).toLowerCase() === 'true' };
}

export const postDeleteNotification = (id: number) => post('/delete_notification', { id });
export const postDeleteAllNotifications = () => post('/delete_all_notifications');

const post = async (path: string, json?: object) =>
  fetchEndpoint(path, { method: 'POST', headers: await secretHeaders(), json });
