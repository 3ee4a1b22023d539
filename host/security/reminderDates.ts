import type { ReminderFrequency } from '../../contract/index.ts';

/** The pages mention this hour in their texts. */
const SECURITY_REMINDER_HOUR = 10;

/**
 * The next reminder: a whole number of periods after the day of the last check, at ten in the morning. If a month is
 * too short, the reminder is on its last day.
 */
export function nextReminderDate(lastCheck: number | null, frequency: ReminderFrequency, now: number): Date {
  // The clock may have been set back since the check.
  const base = new Date(Math.min(lastCheck ?? now, now));
  const [year, month, day] = [base.getFullYear(), base.getMonth(), base.getDate()];
  const today = new Date(now);
  const monthsSince = (today.getFullYear() - year) * 12 + today.getMonth() - month;
  const daysSince = Math.floor((now - base.getTime()) / 86_400_000);

  const dateAfter = (periods: number): Date => {
    if (frequency === 'monthly') {
      const lastOfMonth = new Date(year, month + periods + 1, 0).getDate();
      return new Date(year, month + periods, Math.min(day, lastOfMonth), SECURITY_REMINDER_HOUR);
    }
    return new Date(year, month, day + periods * (frequency === 'daily' ? 1 : 7), SECURITY_REMINDER_HOUR);
  };
  const since = { daily: daysSince, weekly: Math.floor(daysSince / 7), monthly: monthsSince }[frequency];
  let periods = Math.max(1, since - 1);
  while (dateAfter(periods).getTime() <= now) periods += 1;
  return dateAfter(periods);
}
