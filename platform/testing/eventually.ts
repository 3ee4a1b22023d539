// Taken before a test can replace it with a fake clock.
const { setTimeout } = globalThis;

const TRIES = 1000;
const PAUSE_MS = 10;

/**
 * Waits until the check passes. Counting the tries gives a busy machine more time. A fake clock stands still meanwhile,
 * whereas `vi.waitFor` would advance it.
 */
export async function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await check();
    } catch (error) {
      if (tries === TRIES) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}
