import { expect, test } from 'vitest';
import type { Rect } from '../types.ts';
import { workAreas } from './workAreas.ts';

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });
const laptop = rect(0, 0, 1920, 1080);
const tall = rect(1920, 0, 2560, 1440);
const none = rect(0, 0, 0, 0);

test.each<[string, Rect[], Rect, Rect[]]>([
  ['one area for all', [], rect(0, 0, 4480, 1036), [rect(0, 0, 1920, 1036), tall]],
  ['an area for each', [rect(0, 32, 1920, 1048), tall], rect(0, 32, 4480, 1048), [rect(0, 32, 1920, 1048), tall]],
  ['nothing', [], none, [laptop, tall]],
])('the desktop names %s', (_name, ofEach, ofAll, free) => {
  expect(workAreas([laptop, tall], ofEach, ofAll, { width: 4480, height: 1440 })).toEqual(free);
});

test('an area without panels may be that of an earlier scale', () => {
  expect(workAreas([laptop], [], rect(0, 0, 960, 540), { width: 960, height: 540 })).toEqual([laptop]);
});
