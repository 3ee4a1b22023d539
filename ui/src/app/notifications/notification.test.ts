import { expect, test } from 'vitest';
import { countNotifications, normalizeNotification, notificationKeys } from './notification.ts';
import { notificationRows } from './notificationRows.ts';
import { formatNotificationAge, formatNotificationStamp } from './notificationTime.ts';

test('a notification can be an object, JSON or text printed by Python', () => {
  const item = { id: 7, notification_type: 'warning', message: "Ana's laptop", date: '2025-03-01 09:30' };
  expect(normalizeNotification({ ...item, notification_type: 'Warning', message: " Ana's laptop " })).toEqual(item);
  expect(normalizeNotification(JSON.stringify(item))).toEqual(item);
  const printed = `{'id': 7, 'notification_type': 'warning', 'message': "Ana's laptop", 'date': '2025-03-01 09:30'}`;
  expect(normalizeNotification(printed)).toEqual(item);
  expect([normalizeNotification('{"id": 7'), normalizeNotification([item]), normalizeNotification(null)]).toEqual([
    null,
    null,
    null,
  ]);
});

test('an unknown kind counts as an error', () => {
  const items = [{}, { notification_type: ' WARNING ' }, { notification_type: 'alert' }, { notification_type: 'info' }];
  expect(countNotifications(items.map(normalizeNotification).filter((item) => item !== null))).toEqual({
    total: 4,
    warnings: 1,
    errors: 2,
  });
});

test('identical notifications have different keys, which do not change when another one arrives', () => {
  const alike = { id: 0, notification_type: 'error', message: 'Gateway is down', date: '2025-03-01 09:30' };
  const keys = notificationKeys([alike, alike]);
  expect(new Set(keys).size).toBe(2);
  expect(notificationKeys([alike, alike, alike]).slice(1)).toEqual(keys);
});

test('a deleted notification only keeps its space, at the end, if an older one will take it', () => {
  const items = ['new', 'old'].map((message, id) => ({ id, notification_type: 'info', message, date: '' }));
  const [deleted = ''] = notificationKeys(items);
  const shown = (hasOlder: boolean) =>
    notificationRows(items, [deleted], hasOlder).map((row) => (row.isDeleted ? 'space' : row.notification.message));
  expect(shown(false)).toEqual(['old']);
  expect(shown(true)).toEqual(['old', 'space']);
});

test('a time that cannot be parsed is shown as it was sent', () => {
  expect(formatNotificationStamp('2024-02-30 10:00')).toBe('10:00 · 30/02/2024');
  expect(formatNotificationStamp(' soon ')).toBe('soon');
  expect(formatNotificationStamp('')).toBe('--:--:-- · --/--/----');
  expect(formatNotificationStamp('2024-02-29T10:00')).toContain('Feb 29, 2024');
});

const arrival = '2025-03-01 09:30:00';
const SECOND = 1000;
const DAY = 86_400_000;
test.each([
  [-5 * SECOND, 'now'],
  [59 * SECOND, '59 sec. ago'],
  [60 * SECOND, '1 min. ago'],
  [DAY - 1, '23 hr. ago'],
  [DAY, 'yesterday'],
  [2 * DAY - 1, '2 days ago'],
  [7 * DAY, '7 days ago'],
  [7 * DAY + 1, 'Mar 1, 2025'],
])('after %i ms, the age is "%s"', (elapsed, age) => {
  expect(formatNotificationAge(arrival, 'en', new Date(2025, 2, 1, 9, 30).getTime() + elapsed)).toBe(age);
});
