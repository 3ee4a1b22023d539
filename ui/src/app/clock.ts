/** The time, which tests can replace with `createFakeClock`. */
export interface Clock {
  /** The time of day, for what is shown or stored. It jumps when the computer's clock is corrected. */
  now(): number;
  /** For durations and locks: the milliseconds since some start. It never jumps, and pauses while the computer sleeps. */
  elapsed(): number;
  /** Calls back once. The returned function cancels the call. */
  after(milliseconds: number, callback: () => void): () => void;
}

export const systemClock: Clock = {
  now: () => Date.now(),
  elapsed: () => performance.now(),
  after(milliseconds, callback) {
    const timer = setTimeout(callback, milliseconds);
    return () => clearTimeout(timer);
  },
};

/** Whether something happened less than `milliseconds` ago. A clock that was set back leaves times in the future. */
export const isRecent = (time: number, milliseconds: number, now: number): boolean =>
  Math.abs(now - time) < milliseconds;

/** Returns the milliseconds since its start. Goes on while the computer sleeps, and when its clock is set back. */
export function startStopwatch(clock: Clock, passedBefore = 0): () => number {
  const [now, elapsed] = [clock.now(), clock.elapsed()];
  return () => passedBefore + Math.max(clock.now() - now, clock.elapsed() - elapsed);
}

export const delay = (milliseconds: number, clock = systemClock): Promise<void> =>
  new Promise((done) => void clock.after(milliseconds, done));

/** Returns the result of the work, or the substitute if it takes longer. */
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
