import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { CircuitShieldEmblem } from './CircuitShieldEmblem.tsx';
import { EMBLEM_BIT_ROWS, emblemCircuitTraces, emblemSlicePolyline, KEYHOLE_OUTLINE } from './emblemShape.ts';
import { paintFrames } from './frames.ts';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const corner = [
  [0, 0],
  [2, 0],
  [2, 2],
] as const;

test.each([
  [
    -1,
    2,
    [
      [0, 0],
      [2, 0],
      [2, 2],
    ],
  ],
  [
    0.25,
    0.75,
    [
      [1, 0],
      [2, 0],
      [2, 1],
    ],
  ],
  [
    0.75,
    1,
    [
      [2, 1],
      [2, 2],
    ],
  ],
  [0.9, 0.9, []],
  [0.9, 0.1, []],
])('a line cut from %d to %d', (from, to, points) => {
  expect(emblemSlicePolyline(corner, from, to)).toEqual(points);
});

test('the emblem is the same on every start', () => {
  expect(EMBLEM_BIT_ROWS[0]).toBe('010001 111000 111111 01100');
  expect(emblemCircuitTraces).toHaveLength(22);
  expect(KEYHOLE_OUTLINE.slice(-2)).toEqual([
    [0.54, 0.6],
    [0.46, 0.6],
  ]);
});

test('the emblem fills its box in whole pixels, and is not drawn in an empty box', () => {
  const size = vi.spyOn(Element.prototype, 'getBoundingClientRect');
  size.mockReturnValue(new DOMRect(0, 0, 301.7, 180.2));
  const shield = render(<CircuitShieldEmblem emblem="shieldCheck" />).container;
  expect(shield.querySelector<HTMLElement>('.circuit-shield__square')?.style.width).toBe('180px');
  const icon = shield.querySelector<HTMLElement>('.circuit-shield__emblem')?.style;
  expect(icon?.width).toBe('15.84px');
  expect(icon?.filter).toContain('7.20px');

  size.mockReturnValue(new DOMRect());
  expect(render(<CircuitShieldEmblem />).container.querySelector('canvas')).toBeNull();
});

test.each([
  [30, 31],
  [60, 61],
  [240, 61],
  [0, 61],
  [0.5, 2],
])('at most %d frames a second', (maxFps, painted) => {
  let nextFrame: FrameRequestCallback = () => {};
  vi.spyOn(performance, 'now').mockReturnValue(0);
  vi.spyOn(globalThis, 'requestAnimationFrame').mockImplementation((callback) => {
    nextFrame = callback;
    return 7;
  });
  const cancel = vi.spyOn(globalThis, 'cancelAnimationFrame');
  const paint = vi.fn();
  const stop = paintFrames(paint, maxFps);
  for (let frame = 1; frame <= 60; frame += 1) nextFrame((frame * 1000) / 60);
  expect(paint).toHaveBeenCalledTimes(painted);
  stop();
  expect(cancel).toHaveBeenCalledWith(7);
});
