/**
 * Runs the work when no other window is running work with this name. It never starts before this function has returned.
 * The signal can only cancel the waiting, not the work.
 */
export async function inTurn<T>(name: string, work: () => T | Promise<T>, options: { signal?: AbortSignal } = {}) {
  await null;
  return (await navigator.locks.request(`orvex.${name}`, options, work)) as T;
}
