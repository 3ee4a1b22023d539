/** The main window's notifications: what is shown of them, and what has come in since the user last looked. */
import { t } from 'i18next';
import { shownError } from '../shownError.ts';
import { createStore, endAll, type Readable } from '../store.ts';
import { type NotificationItem, notificationListSignature, notificationSignature } from './notification.ts';
import {
  fetchNotifications,
  NOTIFICATIONS_PAGE_SIZE,
  notificationCount,
  postDeleteAllNotifications,
  postDeleteNotification,
} from './notificationRequests.ts';

/** How far a load looks by itself to fill the list past hidden notifications. */
export const NOTIFICATIONS_LOOKAHEAD_LIMIT = 100;

interface NotificationsState {
  /** Newest first. */
  items: readonly NotificationItem[];
  /** How many the last load asked for. */
  limit: number;
  loadMore: boolean;
  loading: boolean;
  error: string;
  /** The list has changed while the user was on another page. */
  hasUnreadBadge: boolean;
  latestIncomingNotification: NotificationItem | null;
  /** One more for each arrival, so that whoever shows them can tell a new one. */
  latestIncomingEventKey: number;
}

export interface NotificationsRuntime extends Readable<NotificationsState> {
  /** Gives what is shown then; nothing when it failed, which `error` says. */
  refresh(count?: number): Promise<readonly NotificationItem[]>;
  loadMoreNotifications(): void;
  resetNotifications(): void;
  deleteNotification(id: number): Promise<void>;
  deleteAllNotifications(): Promise<void>;
}

export type NotificationFilter = (notification: NotificationItem) => boolean;

export interface NotificationsController extends NotificationsRuntime {
  /** Loads and listens until the function that it returns is called. */
  start(): () => void;
}

/** A notification that `shouldHide` names when it is first seen never shows. */
export function createNotificationsRuntime(
  shownPage: Readable<string>,
  shouldHide: NotificationFilter = () => false,
): NotificationsController {
  const record = createStore<NotificationsState>({
    items: [],
    limit: NOTIFICATIONS_PAGE_SIZE,
    loadMore: false,
    loading: false,
    error: '',
    hasUnreadBadge: false,
    latestIncomingNotification: null,
    latestIncomingEventKey: 0,
  });
  const change = (changes: Partial<NotificationsState>) => record.setState({ ...record.getState(), ...changes });

  let enabled = false;
  const isOnPage = () => shownPage.getState() === 'notifications';

  // ---- Loading ----
  let inFlight: { count: number; result: Promise<readonly NotificationItem[]> } | null = null;
  let running = 0;
  /** The count of the load that has to follow those under way. */
  let next: (() => number) | null = null;

  function refresh(asked?: number): Promise<readonly NotificationItem[]> {
    if (!enabled) return Promise.resolve([]);
    const count = notificationCount(asked) || record.getState().limit;
    if (inFlight?.count === count) return inFlight.result;

    running += 1;
    change({ loading: true, error: '' });
    const result = load(count)
      .catch((error) => {
        change({ error: shownError(error, t('notifications.failed.load')) });
        return [];
      })
      .finally(() => {
        running -= 1;
        if (inFlight?.result === result) inFlight = null;
        change({ loading: false });
        if (running > 0 || !next) return;
        const followingCount = next();
        next = null;
        void refresh(followingCount);
      });
    inFlight = { count, result };
    return result;
  }

  /** The backend's list has changed: an answer that is under way may not know it yet. */
  function reload(count: () => number): void {
    if (running > 0) next = count;
    else void refresh(count());
  }

  /** Whether it is hidden is settled when it is first seen, or it would turn up later after all. */
  const verdicts = new Map<string, boolean>();
  function isHidden(item: NotificationItem): boolean {
    const signature = notificationSignature(item);
    const hidden = verdicts.get(signature) ?? shouldHide(item);
    verdicts.set(signature, hidden);
    return hidden;
  }

  async function fetchVisible(count: number) {
    for (let asked = count; ; asked = Math.min(asked + NOTIFICATIONS_PAGE_SIZE, NOTIFICATIONS_LOOKAHEAD_LIMIT)) {
      const { notifications, loadMore } = await fetchNotifications(asked);
      const visible = notifications.filter((item) => !isHidden(item));
      const isFull = visible.length === notifications.length || visible.length > count;
      if (isFull || !loadMore || asked >= NOTIFICATIONS_LOOKAHEAD_LIMIT) {
        return { items: visible.slice(0, count), loadMore: loadMore || visible.length > count };
      }
    }
  }

  // ---- What is new ----
  let pushes = 0;
  /** Pushes that a load begun after them has answered. */
  let answeredPushes = 0;
  let known: Set<string> | null = null;

  async function load(count: number): Promise<readonly NotificationItem[]> {
    const heard = pushes;
    const shown = await fetchVisible(count);
    const before = record.getState();
    change({ ...shown, limit: count });

    const [newest] = shown.items;
    const isFirstLoad = known === null;
    const isArrival = newest && pushes > answeredPushes && !known?.has(notificationSignature(newest));
    known = new Set([...(known ?? []), ...shown.items.map(notificationSignature)]);
    answeredPushes = Math.max(answeredPushes, heard);

    if (isFirstLoad) return shown.items;
    if (notificationListSignature(shown.items) !== notificationListSignature(before.items)) {
      change({ hasUnreadBadge: !isOnPage() });
    }
    if (isArrival) {
      change({ latestIncomingNotification: newest, latestIncomingEventKey: before.latestIncomingEventKey + 1 });
    }
    return shown.items;
  }

  // ---- Deleting ----
  async function deleteNotification(id: number) {
    try {
      await postDeleteNotification(id);
      reload(() => record.getState().limit);
    } catch (error) {
      change({ error: shownError(error, t('notifications.failed.delete')) });
    }
  }

  async function deleteAllNotifications() {
    try {
      await postDeleteAllNotifications();
      change({ latestIncomingNotification: null, hasUnreadBadge: false });
      reload(() => NOTIFICATIONS_PAGE_SIZE);
    } catch (error) {
      change({ error: shownError(error, t('notifications.failed.deleteAll')) });
    }
  }

  function onPageChange() {
    if (!isOnPage()) return;
    change({ hasUnreadBadge: false });
    // Otherwise the failure would stand there until something new comes in.
    if (record.getState().error) void refresh();
  }

  return {
    getState: record.getState,
    subscribe: record.subscribe,
    refresh,
    loadMoreNotifications: () => void refresh(record.getState().limit + NOTIFICATIONS_PAGE_SIZE),
    resetNotifications: () => void refresh(NOTIFICATIONS_PAGE_SIZE),
    deleteNotification,
    deleteAllNotifications,
    start() {
      enabled = true;
      void refresh(NOTIFICATIONS_PAGE_SIZE);
      const onCreated = () => {
        pushes += 1;
        reload(() => (isOnPage() ? record.getState().limit : NOTIFICATIONS_PAGE_SIZE));
      };
      return endAll([
        () => {
          enabled = false;
        },
        shownPage.subscribe(onPageChange),
        globalThis.desktopBridge?.on?.('notification-created', onCreated),
      ]);
    },
  };
}
