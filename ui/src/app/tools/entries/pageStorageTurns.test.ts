import { expect, test, vi } from 'vitest';
import { createFakeClock } from '../../../testing/fakeClock.ts';

test('a window keeps its turn until the others have received its last change', async () => {
  const clock = createFakeClock();
  const done: string[] = [];
  const openWindow = async () => {
    vi.resetModules();
    const { inTurnWithPageStorage } = await import('./pageStorageTurns.ts');
    return (name: string) => inTurnWithPageStorage('list', () => void done.push(name), clock);
  };
  const [one, other] = [await openWindow(), await openWindow()];
  await one('one');
  const waiting = other('other');
  await clock.advance(400);
  await one('one again');
  await clock.advance(400);
  expect(done).toEqual(['one', 'one again']);
  await clock.advance(1000);
  await waiting;
  expect(done).toEqual(['one', 'one again', 'other']);
});
