/**
 * Converts a function to the source of a page script. The function must not refer to anything outside. Its arguments
 * can be data or other such functions.
 */
export function pageScript<A extends unknown[]>(run: (...args: A) => void, ...args: A): string {
  return `(${run})(${args.map(sourceOf).join(', ')});`;
}

function sourceOf(value: unknown): string {
  if (typeof value === 'function') return `(${value})`;
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return JSON.stringify(value) ?? 'undefined';
  const entries = Object.entries(value).map(([key, entry]) => `${JSON.stringify(key)}: ${sourceOf(entry)}`);
  return `{ ${entries.join(', ')} }`;
}
