import { useEffect, useRef, useState } from 'react';
import type { NotificationItem } from '../notifications/notification.ts';
import type { NotificationsRuntime } from '../notifications/notificationsRuntime.ts';

const TOAST_MS = 15_000;

interface ToastInputs {
  notifications: NotificationsRuntime;
  /** Only the main view shows notifications; what comes in meanwhile is not shown later. */
  canShow: boolean;
  /** A directory sign-in just failed: the notification about it is shown even if it is not new. */
  authFailed: boolean;
  onAuthFailedShown: () => void;
}

/** The notification that just came in, for a while, with the function that puts it away. */
export function useNotificationToast(inputs: ToastInputs): [NotificationItem | null, () => void] {
  const { notifications, canShow, authFailed, onAuthFailedShown } = inputs;
  const { latestIncomingNotification: latest, latestIncomingEventKey: key } = notifications;
  const [toast, setToast] = useState<NotificationItem | null>(null);
  const seen = useRef(key);

  useEffect(() => {
    const isNew = key !== 0 && key !== seen.current;
    const isAwaited = authFailed && canShow && latest !== null;
    if (isNew || isAwaited) seen.current = key;
    if (canShow && latest && (isNew || isAwaited)) setToast(latest);
    if (isAwaited) onAuthFailedShown();
  }, [key, latest, canShow, authFailed, onAuthFailedShown]);

  if (toast && !canShow) setToast(null);
  useEffect(() => {
    if (!toast) return;
    const timer = setTimeout(() => setToast(null), TOAST_MS);
    return () => clearTimeout(timer);
  }, [toast]);
  return [toast, () => setToast(null)];
}
