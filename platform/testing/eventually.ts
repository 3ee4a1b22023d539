import { vi } from 'vitest';

/** Waits until the check passes. The desktop may be slow on a busy machine. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, 10_000);
}
