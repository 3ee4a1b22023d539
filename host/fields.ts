/**
 * How fields of outside records are read: what the backend pushes and what files hold is checked nowhere else.
 * A field counts as set when it is truthy.
 */

/** A text as it stands, the JSON text of anything else that is set, and the empty text otherwise. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value ? JSON.stringify(value) : '';
}

/** A finite number, also when it comes as text; the fallback for anything else. */
export function numberOf(value: unknown, fallback: number): number {
  const number = typeof value === 'object' && value !== null ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** The record itself, and for anything else (null and lists too) undefined. */
export function recordOf(value: unknown): Record<string, unknown> | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : undefined;
}
