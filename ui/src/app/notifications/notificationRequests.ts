import { isTrueText } from '../plainText.ts';
import { fetchEndpoint, fetchEndpointRecord } from '../requests.ts';
import { type NotificationItem, normalizeNotification } from './notification.ts';

export const NOTIFICATIONS_PAGE_SIZE = 10;

interface NotificationsAnswer {
  /** Newest first. */
  notifications: NotificationItem[];
  /** The backend has more notifications than were requested. */
  loadMore: boolean;
}

/** The number of notifications to request; 0 if `count` is not a valid number. */
export const notificationCount = (count: unknown): number => {
  const number = Number(count);
  return number && Number.isFinite(number) ? Math.max(1, Math.floor(number)) : 0;
};

export async function fetchNotifications(count = NOTIFICATIONS_PAGE_SIZE): Promise<NotificationsAnswer> {
  const value = notificationCount(count) || NOTIFICATIONS_PAGE_SIZE;
  const body = await fetchEndpointRecord('POST /get_notifications', { json: { value } });
  const raw = Array.isArray(body.notifications) ? body.notifications : [];
  const notifications = raw.map(normalizeNotification).filter((item) => item !== null);
  return { notifications: notifications.reverse(), loadMore: isTrueText(body.load_more) };
}

export const postDeleteNotification = (id: number) => fetchEndpoint('POST /delete_notification', { json: { id } });
export const postDeleteAllNotifications = () => fetchEndpoint('POST /delete_all_notifications');
