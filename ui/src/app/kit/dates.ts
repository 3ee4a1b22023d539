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
