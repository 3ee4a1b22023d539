/**
 * Does the work once no other window of the client is at work under this name, and never before the caller goes on.
 * A signal ends the waiting, but not the work.
 */
export async function inTurn<T>(name: string, work: () => T | Promise<T>, options: { signal?: AbortSignal } = {}) {
  await null;
  return (await navigator.locks.request(`orvex.${name}`, options, work)) as T;
}
