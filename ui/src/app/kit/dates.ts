export type DateLike = Date | number | string | null | undefined;

/** A moment as the backend or a file gives it; null when it is none. A date without a time is that day here. */
export function readDate(value: DateLike): Date | null {
  if (!value) return null;
  const dayOnly = typeof value === 'string' && /^\s*\d{4}-\d{2}-\d{2}\s*$/.test(value);
  const date = new Date(dayOnly ? `${value.trim()}T00:00` : value);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** Day, month and year in the order that the desktop's own region uses. */
export const formatShortDate = (value: DateLike): string =>
  readDate(value)?.toLocaleDateString(undefined, { day: '2-digit', month: '2-digit', year: 'numeric' }) ?? '';

export const formatTimeOfDay = (date: Date): string =>
  date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });

/** As a clock counts: 0:59, 1:02:05. */
export function formatClockDuration(seconds = 0): string {
  const whole = Math.max(0, Math.floor(seconds) || 0);
  const two = (value: number) => String(value).padStart(2, '0');
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  return hours > 0 ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}

/** Whether the moment falls on the day that lies so many days before the other. */
export function isDaysBefore(days: number, date: Date, other: Date): boolean {
  const day = new Date(other.getFullYear(), other.getMonth(), other.getDate() - days);
  return date.toDateString() === day.toDateString();
}
