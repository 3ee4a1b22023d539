/** Does the work once no other window of the client is at work under this name. */
export const inTurn = <T>(name: string, work: () => T | Promise<T>): Promise<T> =>
  navigator.locks.request(`orvex.${name}`, work) as Promise<T>;
