import { expect, test } from 'vitest';
import { createFrameReader, packFrame } from './framePipe.ts';

/** Reads the chunks, and returns the messages, the errors, and whether the stream was still usable after each chunk. */
function read(...chunks: Buffer[]) {
  const heard: unknown[] = [];
  const errors: string[] = [];
  const feed = createFrameReader(
    (header, payload) => heard.push([header.type, payload.toString()]),
    (text) => errors.push(text),
  );
  return { usable: chunks.map(feed), heard, errors };
}
const lengths = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
const cut = (bytes: Buffer, ...places: number[]) =>
  [0, ...places].map((place, at) => bytes.subarray(place, places[at] ?? bytes.length));

const first = packFrame({ type: 'a' }, Buffer.from('picture'));
const stream = Buffer.concat([first, packFrame({ type: 'b' }), packFrame({ type: 'c' }, Buffer.from('x'))]);
const everything = [
  ['a', 'picture'],
  ['b', ''],
  ['c', 'x'],
];

test.each([
  ['in one chunk', [stream]],
  ['byte by byte', cut(stream, ...Array.from({ length: stream.length - 1 }, (_, at) => at + 1))],
  ['with a length that is cut in two', cut(stream, 1, first.length + 2)],
  ['in chunks that end in the middle of the next one', cut(stream, first.length - 3, first.length + 9)],
])('messages arrive whole and in order %s', (_name, chunks) => {
  expect(read(...chunks)).toMatchObject({ heard: everything, errors: [] });
});

test.each([
  ['no JSON', Buffer.from('{"type"')],
  ['no object', Buffer.from('["a"]')],
  ['empty', Buffer.alloc(0)],
])('a message with a header that is %s is skipped', (_name, header) => {
  const bad = Buffer.concat([lengths(4 + header.length, header.length), header]);
  const { usable, heard, errors } = read(Buffer.concat([bad, first]));
  expect([usable, heard, errors.length]).toEqual([[true], [['a', 'picture']], 1]);
});

test.each([
  ['shorter than its own header length', lengths(3, 0)],
  ['with a header beyond its end', lengths(6, 3, 0)],
  ['larger than any picture', lengths(0xffffffff, 2)],
])('a frame %s breaks the stream for good', (_name, bytes) => {
  const { usable, heard, errors } = read(bytes, first);
  expect([usable, heard, errors.length]).toEqual([[false, false], [], 1]);
});
