/** One notification of the backend, and what can be said of it without asking anybody. */
import { parsePipePayload } from '../../../../contract/index.ts';
import { ErrorIcon, type IconComponent, NotificationsIcon, SuccessIcon, WarningIcon } from '../kit/icons.ts';
import type { Tone } from '../kit/tones.ts';
import { plainText } from '../plainText.ts';
import { asRecord } from '../requests.ts';

export interface NotificationItem {
  id: number;
  /** As the backend words it, in lower case; `notificationKind` sorts it. */
  notification_type: string;
  message: string;
  /** Local time, as "2025-03-01 09:30:00". */
  date: string;
}

type NotificationKind = 'success' | 'warning' | 'error' | 'info';

export const NOTIFICATION_KINDS: Record<NotificationKind, { Icon: IconComponent; tone: Tone }> = {
  success: { Icon: SuccessIcon, tone: 'green' },
  warning: { Icon: WarningIcon, tone: 'amber' },
  error: { Icon: ErrorIcon, tone: 'red' },
  info: { Icon: NotificationsIcon, tone: 'cyan' },
};

/** Takes a record, or a text that holds one as JSON or as Python prints it; null for anything else. */
export function normalizeNotification(raw: unknown): NotificationItem | null {
  const entry = asRecord(typeof raw === 'string' ? parsePipePayload(raw) : raw);
  if (!entry) return null;
  return {
    id: Number(entry.id) || 0,
    notification_type: String(entry.notification_type || 'error').toLowerCase(),
    message: plainText(entry.message),
    date: plainText(entry.date),
  };
}

/** What tells one notification from another: the backend may use an id again. */
export const notificationSignature = ({ id, date, message }: NotificationItem): string => `${id}:${date}:${message}`;

/** A key for each card of a list: without ids, two that came in the same minute may be alike. */
export function notificationKeys(items: readonly NotificationItem[]): string[] {
  const signatures = items.map(notificationSignature);
  // Counted from the oldest, so that an arrival changes no other's key.
  return signatures.map((signature, at) => {
    const older = signatures.slice(at + 1).filter((other) => other === signature).length;
    return older > 0 ? `${signature}#${older}` : signature;
  });
}

export const notificationListSignature = (items: readonly NotificationItem[]): string =>
  items.map(notificationSignature).join('|');

export function notificationKind(type: string): NotificationKind {
  const kind = type.trim().toLowerCase();
  return kind === 'success' || kind === 'warning' || kind === 'info' ? kind : 'error';
}

export function countNotifications(items: readonly NotificationItem[]) {
  const ofKind = (kind: NotificationKind) =>
    items.filter((item) => notificationKind(item.notification_type) === kind).length;
  return { total: items.length, warnings: ofKind('warning'), errors: ofKind('error') };
}
