import { CHANGES_STORED } from '../../../../contract/desktop.ts';
import { type Clock, delay, systemClock } from '../clock.ts';

/** The time for a change to reach all windows. With thousands of entries, it takes a third of that. */
const DELIVERY_MS = 500;

/** The time when the last work ends, for each turn that this window has or waits for. It never rejects. */
const turns = new Map<string, Promise<number>>();
/** The ends of these turns. If the window closed earlier, the next one could overwrite its last change. */
const ends = new Map<string, Promise<void>>();
Reflect.set(globalThis, CHANGES_STORED, () => Promise.all(ends.values()));

/**
 * Lets only one window at a time change data in the page's storage, and runs the works of this window one after the
 * other. Changes reach the other windows with a delay, so a window keeps its turn until then. Otherwise, the next window
 * could overwrite a change that it has not received yet.
 */
export function inTurnWithPageStorage<T>(name: string, work: () => T | Promise<T>, clock: Clock = systemClock) {
  const result = (turns.get(name) ?? takeTurn(name, clock)).then(work);
  turns.set(name, result.then(clock.elapsed, clock.elapsed));
  return result;
}

function takeTurn(name: string, clock: Clock): Promise<void> {
  return new Promise((begin) => {
    const over = navigator.locks.request(`orvex.${name}.storage`, async () => {
      begin();
      let last: Promise<number> | undefined;
      do {
        last = turns.get(name);
        const end = (await last) ?? 0;
        await delay(end + DELIVERY_MS - clock.elapsed(), clock);
      } while (last !== turns.get(name));
      turns.delete(name);
    });
    ends.set(name, over);
  });
}
