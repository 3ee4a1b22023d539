import { expect } from 'vitest';
import type { Rect } from '../types.ts';
import { eventually } from './eventually.ts';
import { placeOnScreen } from './realPlatform.ts';

/** Waits until the visible window with this title is at this position. */
export function expectPlace(title: string, place: Rect): Promise<void> {
  return eventually(async () => expect(await placeOnScreen(title)).toEqual(place));
}
