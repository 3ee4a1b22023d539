/** Gives the test's page the locks that windows share. The function that it returns waits until nobody holds any. */
export function installFakeLocks(): () => Promise<void> {
  const last = new Map<string, Promise<unknown>>();
  const request = (name: string, ...given: unknown[]) => {
    const work = given.at(-1) as () => unknown;
    const result = (last.get(name) ?? Promise.resolve()).then(work);
    const end: Promise<unknown> = result.catch(() => {}).then(() => last.get(name) === end && last.delete(name));
    last.set(name, end);
    return result;
  };
  Object.defineProperty(navigator, 'locks', { configurable: true, value: { request } });
  return async () => {
    do {
      await Promise.all(last.values());
      // Whoever waited for it may ask for the next one.
      await new Promise((done) => setTimeout(done));
    } while (last.size > 0);
  };
}
