import { expect, test } from 'vitest';
import { matchingDisplay } from './matchingDisplay.ts';
import type { Display, Rect } from './types.ts';

const display = (id: string, bounds: Rect): Display => ({ id, bounds, workArea: bounds, scaleFactor: 1 });
const displays: [Display, Display] = [
  display('left', { x: 0, y: 0, width: 1000, height: 800 }),
  display('right', { x: 1000, y: 0, width: 2000, height: 1200 }),
];

test.each([
  ['wholly on one', { x: 1200, y: 100, width: 500, height: 600 }, 'right'],
  ['mostly on one', { x: 600, y: 100, width: 500, height: 600 }, 'left'],
  ['below the lower edge', { x: 100, y: 900, width: 100, height: 100 }, 'left'],
  ['far to the right', { x: 9000, y: 0, width: 100, height: 100 }, 'right'],
])('a rectangle %s', (_where, rect, id) => {
  expect(matchingDisplay(displays, rect).id).toBe(id);
});
