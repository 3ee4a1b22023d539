import i18next from 'i18next';

/** Formats a date in the user's language. Empty without a date. */
export function formatCertDate(milliseconds: number | null): string {
  if (milliseconds === null) return '';
  const date = new Date(milliseconds);
  try {
    return date.toLocaleDateString(i18next.language, { dateStyle: 'medium' });
  } catch {
    return date.toISOString().slice(0, 10);
  }
}
