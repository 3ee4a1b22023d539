import { type Clock, delay } from '../../clock.ts';

/** The time for a change to reach all windows. With thousands of entries, it takes a third of that. */
const DELIVERY_MS = 500;

interface Turn {
  begun: Promise<void>;
  works: number;
}
/** The turns that this window has or waits for. */
const turns = new Map<string, Turn>();

/**
 * Lets only one window at a time change data in the page's storage. Changes reach the other windows with a delay, so a
 * window keeps its turn until then. Otherwise, the next window could overwrite a change that it has not received yet.
 */
export function inTurnWithPageStorage<T>(name: string, work: () => T, clock: Clock): Promise<T> {
  const turn = turns.get(name) ?? takeTurn(name, clock);
  turn.works += 1;
  return turn.begun.then(work);
}

function takeTurn(name: string, clock: Clock): Turn {
  let begin = () => {};
  const begun = new Promise<void>((resolve) => {
    begin = resolve;
  });
  const turn = { begun, works: 0 };
  turns.set(name, turn);
  void navigator.locks.request(`orvex.${name}.storage`, async () => {
    begin();
    let delivered: number;
    do {
      delivered = turn.works;
      await delay(DELIVERY_MS, clock);
    } while (delivered !== turn.works);
    turns.delete(name);
  });
  return turn;
}
