/** The screen of a simulated computer: 160 by 90 cells of 8 by 8 pixels, each in a colour of the palette. */
export const COLUMNS = 160;
export const ROWS = 90;
export const CELL = 8;

/** The palette index of each cell, row by row. */
export type Cells = Uint8Array;

const palette = {
  sky: '#10233f',
  haze: '#163155',
  hill: '#1c4a5e',
  bar: '#0a1626',
  window: '#e9eef3',
  title: '#2f6f8f',
  ink: '#1a2733',
  paper: '#ffffff',
  sun: '#f2b24c',
  pointer: '#e5484d',
  pressed: '#8b5cf6',
} as const;
type Colour = keyof typeof palette;
const NAMES = Object.keys(palette) as Colour[];
export const COLOURS: readonly (readonly [number, number, number])[] = Object.values(palette).map((hex) => {
  const value = Number.parseInt(hex.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
});

/** Letters of 3 by 5 cells; each digit is the bit pattern of a row. */
const LETTERS: Record<string, string> = {
  A: '25755',
  B: '65656',
  C: '34443',
  D: '65556',
  E: '74647',
  F: '74644',
  G: '34553',
  H: '55755',
  I: '72227',
  J: '11152',
  K: '55655',
  L: '44447',
  M: '57755',
  N: '65555',
  O: '25552',
  P: '65644',
  Q: '25563',
  R: '65655',
  S: '34216',
  T: '72222',
  U: '55557',
  V: '55552',
  W: '55775',
  X: '55255',
  Y: '55222',
  Z: '71247',
  0: '75557',
  1: '26227',
  2: '71747',
  3: '71717',
  4: '55711',
  5: '74717',
  6: '74757',
  7: '71122',
  8: '75757',
  9: '75717',
  '.': '00002',
  ',': '00024',
  ':': '02020',
  '-': '00700',
  '/': '11244',
  '!': '22202',
  '=': '07070',
};

interface ScreenState {
  seconds: number;
  pointer: { x: number; y: number; pressed: boolean } | null;
  typed: string;
  name: string;
}

export function drawScreen({ seconds, pointer, typed, name }: ScreenState): Cells {
  const cells: Cells = new Uint8Array(COLUMNS * ROWS);
  const fill = (colour: Colour, x: number, y: number, width: number, height: number) => {
    for (let row = Math.max(0, y); row < Math.min(ROWS, y + height); row += 1)
      cells.fill(NAMES.indexOf(colour), row * COLUMNS + Math.max(0, x), row * COLUMNS + Math.min(COLUMNS, x + width));
  };
  const write = (text: string, colour: Colour, x: number, y: number) => {
    for (const [at, letter] of [...text.toUpperCase()].entries())
      for (const [row, bits] of [...(LETTERS[letter] ?? '00000')].entries())
        for (const column of [0, 1, 2])
          if ((Number(bits) >> (2 - column)) & 1) fill(colour, x + at * 4 + column, y + row, 1, 1);
  };

  fill('haze', 0, 40, COLUMNS, 20);
  fill('hill', 0, 60, COLUMNS, 22);
  const bounce = (speed: number, room: number) => Math.abs(((seconds * speed) % (2 * room)) - room);
  fill('sun', Math.round(bounce(40, COLUMNS - 12)), Math.round(bounce(23, 60)), 12, 12);

  fill('bar', 0, ROWS - 8, COLUMNS, 8);
  write(name, 'window', 2, ROWS - 6);
  const clock = [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
  write(clock, 'window', COLUMNS - 21, ROWS - 6);

  fill('title', 24, 14, 112, 8);
  write('Notes', 'paper', 26, 16);
  fill('window', 24, 22, 112, 44);
  const lines = (typed || 'Type here').split('\n').flatMap((line) => line.match(/.{1,26}/g) ?? ['']);
  for (const [at, line] of lines.slice(-6).entries()) write(line, 'ink', 28, 25 + at * 7);

  if (pointer) {
    const [x, y] = [Math.floor(pointer.x / CELL), Math.floor(pointer.y / CELL)];
    const colour = pointer.pressed ? 'pressed' : 'pointer';
    fill(colour, x - 2, y, 5, 1);
    fill(colour, x, y - 2, 1, 5);
  }
  return cells;
}

interface CellArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The smallest area that contains all differences between both screens; null when there are none. */
export function changedArea(before: Cells | null, after: Cells): CellArea | null {
  if (!before) return { x: 0, y: 0, width: COLUMNS, height: ROWS };
  let [left, top, right, bottom] = [COLUMNS, ROWS, -1, -1];
  for (const [at, colour] of after.entries()) {
    if (colour === before[at]) continue;
    const [x, y] = [at % COLUMNS, Math.floor(at / COLUMNS)];
    [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)];
  }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

/** The area's pixels as RGBA. */
export function toPixels(cells: Cells, { x, y, width, height }: CellArea): Uint8Array {
  const stride = width * CELL;
  const pixels = new Uint32Array(stride * height * CELL);
  for (let row = 0; row < height; row += 1) {
    const start = row * CELL * stride;
    for (let column = 0; column < width; column += 1) {
      const [red, green, blue] = COLOURS[cells[(y + row) * COLUMNS + x + column] ?? 0] ?? [0, 0, 0];
      const colour = ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0;
      pixels.fill(colour, start + column * CELL, start + (column + 1) * CELL);
    }
    for (let line = 1; line < CELL; line += 1) pixels.copyWithin(start + line * stride, start, start + stride);
  }
  return new Uint8Array(pixels.buffer);
}
