/** Time for the modules whose rules depend on it; their tests turn the hands themselves. */
export interface Clock {
  now(): number;
  /** Calls back once; the function that it returns calls it off. */
  after(milliseconds: number, callback: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(milliseconds, callback) {
    const timer = setTimeout(callback, milliseconds);
    return () => clearTimeout(timer);
  },
};

export const delay = (milliseconds: number, clock = systemClock): Promise<void> =>
  new Promise((done) => void clock.after(milliseconds, done));

/** What the work gives; the substitute once it takes longer than that. */
export function within<Result, Substitute>(
  milliseconds: number,
  work: Promise<Result>,
  substitute: Substitute,
  clock = systemClock,
): Promise<Result | Substitute> {
  return new Promise((resolve, reject) => {
    const stopWaiting = clock.after(milliseconds, () => resolve(substitute));
    work.then(resolve, reject).finally(stopWaiting);
  });
}
