import { expect, test } from 'vitest';
import { placeAnchoredPopover } from './placeAnchoredPopover.ts';

const anchor = (top: number, bottom: number, left = 100, right = 300) => ({
  left,
  right,
  top,
  bottom,
  width: right - left,
});
const window800 = { width: 800, height: 600 };

test.each([
  ['above, where there is more room', anchor(500, 540), window800, {}, { left: 100, bottom: 104, maxHeight: 240 }],
  ['below', anchor(100, 140), window800, {}, { left: 100, top: 144, maxHeight: 240 }],
  ['as high as a low window allows', anchor(80, 120), { width: 800, height: 200 }, {}, { top: 124, maxHeight: 68 }],
  ['inside a narrow window', anchor(100, 140), { width: 300, height: 600 }, { width: 400 }, { left: 8 }],
  ["at its anchor's end", anchor(100, 140), window800, { width: 120, trailing: true }, { left: 180 }],
  [
    "at its anchor's end when the text runs from right to left",
    anchor(100, 140),
    window800,
    { width: 120, trailing: true, rtl: true },
    { left: 100 },
  ],
])('a popover opens %s', (_name, at, viewport, options, place) => {
  expect(placeAnchoredPopover(at, viewport, { maxHeight: 240, ...options })).toMatchObject(place);
});
