export interface BackendNotification {
  id: number;
  notification_type: string;
  message: string;
  /** Local time, as "2025-03-01 09:30:00". */
  date: string;
}

export interface NotificationCalls {
  /** The newest `value` notifications, oldest first. */
  'POST /get_notifications': (sent: { json: { value: number } }) => {
    notifications: BackendNotification[];
    load_more: boolean;
  };
  'POST /delete_notification': (sent: { json: { id: number } }) => void;
  'POST /delete_all_notifications': () => void;
}
