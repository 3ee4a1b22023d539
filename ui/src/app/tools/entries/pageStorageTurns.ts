import { type Clock, delay } from '../../clock.ts';

/** By then every window has heard what another has written; with thousands of entries it takes a third of that. */
const HEARD_MS = 500;

interface Turn {
  begun: Promise<void>;
  works: number;
}
/** Those that this window has, or waits for. */
const turns = new Map<string, Turn>();

/**
 * Lets one window at a time work on what all of them keep in the page's storage. The others hear of a change there a
 * moment later, so a window keeps its turn until they have: the next one would write over the change unseen.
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
    let heard: number;
    do {
      heard = turn.works;
      await delay(HEARD_MS, clock);
    } while (heard !== turn.works);
    turns.delete(name);
  });
  return turn;
}
