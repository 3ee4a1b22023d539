import { expect, test } from 'vitest';
import { createFakeClock } from '../../../testing/fakeClock.ts';
import { delay } from '../../clock.ts';
import { fewAtATime } from './fewAtATime.ts';

test('only a few requests run at a time, and none are started after a failure', async () => {
  const clock = createFakeClock();
  const started: number[] = [];
  const answer = (failing: number) => async (item: number) => {
    started.push(item);
    // The later ones answer sooner.
    await delay(100 - item, clock);
    if (item === failing) throw new Error('unreachable');
    return item * 2;
  };
  const items = Array.from({ length: 20 }, (_, at) => at);
  const all = fewAtATime(items, answer(-1));
  expect(started).toHaveLength(8);
  await clock.advance(1000);
  expect(await all).toEqual(items.map((item) => item * 2));

  started.length = 0;
  const failing = expect(fewAtATime(items, answer(7))).rejects.toThrow('unreachable');
  await clock.advance(1000);
  await failing;
  expect(started).toHaveLength(8);
});
