/** The emblem's geometry, in fractions of its side; y grows downwards. */
export type Point = readonly [x: number, y: number];
export type Polyline = readonly Point[];

export const SHIELD_OUTLINE = 'M0.5 0.24 L0.71 0.31 L0.71 0.5 Q0.7 0.7 0.5 0.79 Q0.3 0.7 0.29 0.5 L0.29 0.31 Z';

const LEFT_TRACES: readonly Polyline[] = [
  [
    [0.44, 0.248],
    [0.44, 0.15],
    [0.4, 0.11],
    [0.4, 0.07],
  ],
  [
    [0.38, 0.268],
    [0.38, 0.2],
    [0.32, 0.14],
    [0.32, 0.1],
  ],
  [
    [0.27, 0.3],
    [0.2, 0.23],
    [0.2, 0.13],
  ],
  [
    [0.275, 0.35],
    [0.2, 0.35],
    [0.16, 0.31],
    [0.06, 0.31],
  ],
  [
    [0.275, 0.41],
    [0.1, 0.41],
  ],
  [
    [0.275, 0.47],
    [0.16, 0.47],
    [0.13, 0.5],
    [0.03, 0.5],
  ],
  [
    [0.278, 0.53],
    [0.08, 0.53],
  ],
  [
    [0.285, 0.59],
    [0.22, 0.59],
    [0.16, 0.65],
    [0.07, 0.65],
  ],
  [
    [0.33, 0.67],
    [0.27, 0.73],
    [0.27, 0.87],
  ],
  [
    [0.4, 0.735],
    [0.36, 0.775],
    [0.36, 0.93],
  ],
];

/** The lines of the circuit, from the shield outwards. Their order determines when each one pulses. */
export const emblemCircuitTraces: readonly Polyline[] = [
  [
    [0.5, 0.215],
    [0.5, 0.05],
  ],
  [
    [0.5, 0.805],
    [0.5, 0.95],
  ],
  ...LEFT_TRACES,
  ...LEFT_TRACES.map((trace) => trace.map(([x, y]): Point => [1 - x, y])),
];

/** A round head on a foot that widens downwards. */
export const KEYHOLE_OUTLINE: Polyline = [...keyholeHead(), [0.54, 0.6], [0.46, 0.6]];

function keyholeHead(): Point[] {
  const opening = Math.asin(11 / 24);
  const end = 2.5 * Math.PI - opening;
  const points: Point[] = [];
  for (let angle = Math.PI / 2 + opening; angle <= end; angle += 0.05) {
    points.push([0.5 + 0.048 * Math.cos(angle), 0.465 + 0.048 * Math.sin(angle)]);
  }
  return points;
}

/** The digits that scroll inside the shield: the same on every start. */
export const EMBLEM_BIT_ROWS: readonly string[] = bitRows(26);

function bitRows(size: number): string[] {
  let state = 24301;
  const nextBit = () => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0;
    return (state >>> 16) & 1;
  };
  const row = () => Array.from({ length: size }, (_, column) => (column % 7 === 6 ? ' ' : nextBit())).join('');
  return Array.from({ length: size }, row);
}

interface PolylineLengths {
  segments: readonly number[];
  total: number;
}

export function polylineLengths(line: Polyline): PolylineLengths {
  const segments = line.slice(1).map(([x, y], index) => {
    const [x0, y0] = line[index] ?? [x, y];
    return Math.hypot(x - x0, y - y0);
  });
  return { segments, total: segments.reduce((sum, length) => sum + length, 0) };
}

/** The part of a polyline between two fractions of its length. */
export function emblemSlicePolyline(
  line: Polyline,
  from: number,
  to: number,
  { segments, total } = polylineLengths(line),
): Point[] {
  const start = clampFraction(from) * total;
  const end = clampFraction(to) * total;
  if (end <= start) return [];

  const points: Point[] = [];
  let passed = 0;
  segments.forEach((length, index) => {
    const [a, b] = [line[index], line[index + 1]];
    const before = passed;
    passed += length;
    if (!a || !b || length === 0 || passed < start || before > end) return;
    const at = (distance: number): Point => {
      const share = (distance - before) / length;
      return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share];
    };
    if (points.length === 0) points.push(at(Math.max(start, before)));
    points.push(at(Math.min(end, passed)));
  });
  return points;
}

const clampFraction = (value: number) => Math.min(1, Math.max(0, value));
