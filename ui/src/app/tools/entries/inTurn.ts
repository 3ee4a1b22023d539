/** Does the work once no other window of the client is at work under this name, and never before the caller goes on. */
export async function inTurn<T>(name: string, work: () => T | Promise<T>): Promise<T> {
  await null;
  return (await navigator.locks.request(`orvex.${name}`, work)) as T;
}
