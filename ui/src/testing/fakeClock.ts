import type { Clock } from '../app/clock.ts';

export interface FakeClock extends Clock {
  /** Lets time pass. Runs the due timers one by one, and waits for the promises that each of them resolves. */
  advance(milliseconds: number): Promise<void>;
  /** Simulates that the computer sleeps: the time passes, but the timers are paused. */
  sleep(milliseconds: number): void;
}

export function createFakeClock(start = 1_000_000): FakeClock {
  let now = start;
  let timers: { due: number; callback: () => void }[] = [];
  const settle = () => new Promise<void>((done) => setTimeout(done));
  return {
    now: () => now,
    after(milliseconds, callback) {
      const timer = { due: now + milliseconds, callback };
      timers.push(timer);
      return () => {
        timers = timers.filter((other) => other !== timer);
      };
    },
    sleep(milliseconds) {
      now += milliseconds;
      for (const timer of timers) timer.due += milliseconds;
    },
    async advance(milliseconds) {
      const end = now + milliseconds;
      await settle();
      for (;;) {
        const next = timers.filter((timer) => timer.due <= end).sort((a, b) => a.due - b.due)[0];
        if (!next) break;
        timers = timers.filter((timer) => timer !== next);
        now = Math.max(now, next.due);
        next.callback();
        await settle();
      }
      now = end;
    },
  };
}
