import { vi } from 'vitest';

/** Waits until the check passes; on a busy machine the desktop takes its time. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, 10_000);
}
