/**
 * Reads fields of untrusted records, such as the backend's pushes and the contents of files. These are not validated
 * anywhere else. A field counts as set when it is truthy.
 */

/** Strings are returned unchanged, other values as JSON, and unset fields as an empty string. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value ? JSON.stringify(value) : '';
}

/** Accepts finite numbers, also as strings, and returns the fallback for anything else. */
export function numberOf(value: unknown, fallback: number): number {
  const number = typeof value === 'object' && value !== null ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** Returns undefined for anything that is not a record, including null and arrays. */
export function recordOf(value: unknown): Record<string, unknown> | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : undefined;
}
