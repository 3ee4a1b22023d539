import { useEffect, useRef, useState } from 'react';
import type { NotificationItem } from '../notifications/notification.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';

const TOAST_MS = 15_000;

/**
 * The notification that just came in, for a while, with the function that puts it away. Only the main view shows
 * notifications; what comes in meanwhile is not shown later.
 */
export function useNotificationToast(canShow: boolean): [NotificationItem | null, () => void] {
  const { notifications, signIn } = useRoot();
  const latest = useStore(notifications, (state) => state.latestIncomingNotification);
  const key = useStore(notifications, (state) => state.latestIncomingEventKey);
  // A directory sign-in just failed: the notification about it is shown even if it is not new.
  const authFailed = useStore(signIn.failurePending);
  const [toast, setToast] = useState<NotificationItem | null>(null);
  const seen = useRef(key);

  useEffect(() => {
    const isNew = key !== 0 && key !== seen.current;
    const isAwaited = authFailed && canShow && latest !== null;
    if (isNew || isAwaited) seen.current = key;
    if (canShow && latest && (isNew || isAwaited)) setToast(latest);
    if (isAwaited) signIn.failurePending.setState(false);
  }, [key, latest, canShow, authFailed, signIn]);

  if (toast && !canShow) setToast(null);
  useEffect(() => {
    if (!toast) return;
    const timer = setTimeout(() => setToast(null), TOAST_MS);
    return () => clearTimeout(timer);
  }, [toast]);
  return [toast, () => setToast(null)];
}
