/** Replaces the browser's locks, which windows share. The returned function waits until none of them is held. */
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
      // Code that has waited for a lock may request another one.
      await new Promise((done) => setTimeout(done));
    } while (last.size > 0);
  };
}
