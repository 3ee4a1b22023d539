/** Texts about dates and severities. */
import i18next, { type TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import { type DateLike, formatShortDate, formatTimeOfDay, isDaysBefore, toDate } from '../../kit/dates.ts';

const TEXTS = 'widgets.content.protectionRules';
export type ProtectionText = TFunction<'translation', typeof TEXTS>;

export const useProtectionText = (): ProtectionText => useTranslation('translation', { keyPrefix: TEXTS }).t;

/** Invalid dates are returned unchanged. */
export const formatPolicyDate = (date: string): string => formatShortDate(date) || date;

/** For events of today, this is only the time. Empty for an invalid date. */
export function formatEventTime(when: DateLike, now = new Date()): string {
  const date = toDate(when);
  if (!date) return '';
  if (isDaysBefore(0, date, now)) return formatTimeOfDay(date);
  return date.toLocaleString(undefined, { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });
}

/** The filters of the activity. The empty one shows all events. */
export const SEVERITY_FILTERS = ['', 'CRITICAL', 'HIGH', 'MEDIUM', 'LOW'] as const;
export type SeverityFilter = (typeof SEVERITY_FILTERS)[number];

const LEVEL_LABELS = {
  critical: 'severityCritical',
  high: 'severityHigh',
  medium: 'severityMedium',
  low: 'severityLow',
} as const;
type SeverityLevel = keyof typeof LEVEL_LABELS;

/** Unknown severities count as low. */
export function severityLevel(severity: unknown): SeverityLevel {
  const level = String(severity).toLowerCase();
  return Object.hasOwn(LEVEL_LABELS, level) ? (level as SeverityLevel) : 'low';
}

export const severityLabel = (severity: unknown, t: ProtectionText): string =>
  t(severity === '' ? 'allSeverities' : LEVEL_LABELS[severityLevel(severity)]);

/** The severity within a sentence, or as a tag. */
export const severityWord = (severity: unknown, t: ProtectionText): string =>
  severityLabel(severity, t).toLocaleLowerCase(i18next.language);
