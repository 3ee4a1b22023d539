/**
 * A minimal H.264 encoder: changed blocks are sent as raw samples, all others are skipped. Any decoder can read it, and
 * a key frame can be made at any time.
 */
import { CELL, type Cells, COLOURS, COLUMNS, ROWS } from './cells.ts';

/** Constrained baseline, level 3.1. */
export const CODEC = 'avc1.42C01F';

const PLAIN_SAMPLES = 25;
const SAMPLES = 384;
/** The number of cells along each side of a macroblock. */
const BLOCK = 16 / CELL;
const BLOCKS_ACROSS = COLUMNS / BLOCK;
const BLOCKS_DOWN = ROWS / BLOCK;

/** Samples lie between 16 and 240, so they can never look like a start code. */
const SAMPLES_OF_COLOUR = COLOURS.map(([red, green, blue]) => [
  Math.round(16 + (65.7 * red + 129.1 * green + 25.1 * blue) / 256),
  Math.round(128 + (-37.9 * red - 74.5 * green + 112.4 * blue) / 256),
  Math.round(128 + (112.4 * red - 94.2 * green - 18.3 * blue) / 256),
]);

class BitWriter {
  #bytes = new Uint8Array(BLOCKS_ACROSS * BLOCKS_DOWN * (SAMPLES + 4) + 64);
  #length = 0;
  #bits = 0;

  bit(value: number): this {
    if (this.#bits === 0) this.#length += 1;
    this.#bytes[this.#length - 1] = (this.#bytes[this.#length - 1] ?? 0) | (value << (7 - this.#bits));
    this.#bits = (this.#bits + 1) % 8;
    return this;
  }
  number(value: number, bits: number): this {
    for (let at = bits - 1; at >= 0; at -= 1) this.bit((value >> at) & 1);
    return this;
  }
  /** Exponential-Golomb codes. */
  code(...values: number[]): this {
    for (const value of values) {
      const bits = 32 - Math.clz32(value + 1);
      this.number(0, bits - 1).number(value + 1, bits);
    }
    return this;
  }
  samples(write: (target: Uint8Array) => void): this {
    this.#bits = 0;
    write(this.#bytes.subarray(this.#length, this.#length + SAMPLES));
    this.#length += SAMPLES;
    return this;
  }
  /** The unit with its start code; a byte is inserted wherever the content would look like another one. */
  unit(type: number): Uint8Array {
    this.bit(1);
    const unit = new Uint8Array(5 + this.#length * 1.5);
    unit.set([0, 0, 0, 1, type]);
    let length = 5;
    let zeros = 0;
    for (const byte of this.#bytes.subarray(0, this.#length)) {
      if (zeros >= 2 && byte <= 3) {
        unit[length++] = 3;
        zeros = 0;
      }
      unit[length++] = byte;
      zeros = byte === 0 ? zeros + 1 : 0;
    }
    return unit.subarray(0, length);
  }
}

const SEQUENCE = 0x67;
const PICTURE = 0x68;
const WHOLE = 0x65;
const CHANGES = 0x61;

/** Encodes the pictures of one screen. */
export function createStream() {
  let before: Cells | null = null;
  let frame = 0;

  return function encode(cells: Cells, whole: boolean): { key: boolean; data: Uint8Array } {
    const last = whole ? null : before;
    before = cells;
    frame = last ? (frame + 1) % 16 : 0;
    const changes = writeBlocks(startSlice(last !== null, frame), last, cells);
    if (last) return { key: false, data: changes.unit(CHANGES) };
    return { key: true, data: join(sequence(), picture(), changes.unit(WHOLE)) };
  };
}

/** The sequence parameters: pictures are sent in display order, and each refers only to the previous one. */
const sequence = () =>
  new BitWriter()
    .number(0x42c01f, 24)
    .code(0, 0, 2, 1)
    .bit(0)
    .code(BLOCKS_ACROSS - 1, BLOCKS_DOWN - 1)
    .number(0b1100, 4)
    .unit(SEQUENCE);

const picture = () =>
  new BitWriter().code(0, 0).number(0, 2).code(0, 0, 0).number(0, 3).code(0, 0, 0).number(0b100, 3).unit(PICTURE);

function startSlice(isDelta: boolean, frame: number): BitWriter {
  const slice = new BitWriter().code(0, isDelta ? 5 : 7, 0).number(frame, 4);
  // A key frame has an id and two flags here, any other picture three flags.
  if (isDelta) slice.number(0, 3);
  else slice.code(0).number(0, 2);
  return slice.code(0, 1);
}

function writeBlocks(slice: BitWriter, before: Cells | null, cells: Cells): BitWriter {
  let unchanged = 0;
  for (let block = 0; block < BLOCKS_ACROSS * BLOCKS_DOWN; block += 1) {
    const first = Math.floor(block / BLOCKS_ACROSS) * BLOCK * COLUMNS + (block % BLOCKS_ACROSS) * BLOCK;
    const places = [first, first + 1, first + COLUMNS, first + COLUMNS + 1];
    if (before && places.every((at) => before[at] === cells[at])) {
      unchanged += 1;
      continue;
    }
    if (before) slice.code(unchanged, 5 + PLAIN_SAMPLES);
    else slice.code(PLAIN_SAMPLES);
    unchanged = 0;
    const colours = places.map((at) => SAMPLES_OF_COLOUR[cells[at] ?? 0] ?? []);
    slice.samples((target) => {
      for (const [quarter, [light = 0, blue = 0, red = 0]] of colours.entries()) {
        fillQuarter(target.subarray(0, 256), 16, quarter, light);
        fillQuarter(target.subarray(256, 320), 8, quarter, blue);
        fillQuarter(target.subarray(320), 8, quarter, red);
      }
    });
  }
  if (unchanged > 0) slice.code(unchanged);
  return slice;
}

function fillQuarter(plane: Uint8Array, width: number, quarter: number, sample: number): void {
  const half = width / 2;
  const start = (quarter >> 1) * half * width + (quarter & 1) * half;
  for (let line = 0; line < half; line += 1) plane.fill(sample, start + line * width, start + line * width + half);
}

function join(...parts: Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}
