import { expect, test, vi } from 'vitest';
import { CHANGES_STORED } from '../../../../contract/desktop.ts';
import { createFakeClock } from '../../testing/fakeClock.ts';
import { delay } from '../clock.ts';

test('a window keeps its turn until the others have received its last change', async () => {
  const clock = createFakeClock();
  const done: string[] = [];
  const openWindow = async () => {
    vi.resetModules();
    const { inTurnWithPageStorage } = await import('./pageStorageTurns.ts');
    const work = (name: string) => delay(400, clock).then(() => void done.push(name));
    return (name: string) => void inTurnWithPageStorage('list', () => work(name), clock);
  };
  const [one, other] = [await openWindow(), await openWindow()];
  one('one');
  await clock.advance(100);
  other('other');
  await clock.advance(700);
  one('one again');
  await clock.advance(800);
  expect(done).toEqual(['one', 'one again']);
  // The host closes the other window, which still waits for its turn.
  void Reflect.get(globalThis, CHANGES_STORED)().then(() => done.push('all stored'));
  await clock.advance(600);
  expect(done).toEqual(['one', 'one again', 'other']);
  await clock.advance(500);
  expect(done).toEqual(['one', 'one again', 'other', 'all stored']);
});
