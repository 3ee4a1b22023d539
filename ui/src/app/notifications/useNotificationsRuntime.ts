import { useEffect, useState } from 'react';
import { useStore } from '../store.ts';
import {
  createNotificationsRuntime,
  type NotificationFilter,
  type NotificationsRuntime,
} from './notificationsRuntime.ts';

/** The main window's one notifications runtime; called once, by the root component. */
export function useNotificationsRuntime(
  activePage: string,
  enabled = true,
  { shouldHideNotification }: { shouldHideNotification?: NotificationFilter } = {},
): NotificationsRuntime {
  const [controller] = useState(createNotificationsRuntime);
  useEffect(
    () => controller.update(activePage, shouldHideNotification),
    [controller, activePage, shouldHideNotification],
  );
  useEffect(() => (enabled ? controller.start() : undefined), [controller, enabled]);
  return useStore(controller.record);
}
