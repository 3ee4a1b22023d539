import { type NotificationItem, notificationKeys } from './notification.ts';

interface NotificationRow {
  notification: NotificationItem;
  key: string;
  /** Invisible, but keeps its space. */
  isDeleted: boolean;
}

/**
 * When the user deletes a notification, the others move up at once: later, the next click could delete the wrong one. If
 * there are older ones, the deleted ones keep their space at the end until those arrive: a page that is scrolled to its
 * end would jump twice.
 */
export function notificationRows(
  items: readonly NotificationItem[],
  deletedKeys: readonly string[],
  hasOlder: boolean,
): NotificationRow[] {
  const keys = notificationKeys(items);
  const rows = items.map((notification, index) => {
    const key = keys[index] ?? '';
    return { notification, key, isDeleted: deletedKeys.includes(key) };
  });
  const left = rows.filter(({ isDeleted }) => !isDeleted);
  const deleted = rows.filter(({ isDeleted }) => isDeleted);
  return hasOlder ? [...left, ...deleted] : left;
}
