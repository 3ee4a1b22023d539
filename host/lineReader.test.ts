import { expect, test } from 'vitest';
import { createLineReader } from './lineReader.ts';

test.each([1, 2, 7, 1000])('reads whole lines from pieces of %i bytes', (size) => {
  const lines: string[] = [];
  const read = createLineReader((line) => lines.push(line));
  const bytes = Buffer.from('one\r\n\n  zwei – 🔐  \nsplit\u2028here\nunfinished');
  let held = 0;
  for (let at = 0; at < bytes.length; at += size) held = read(bytes.subarray(at, at + size));

  expect(lines).toEqual(['one', 'zwei – 🔐', 'split\u2028here']);
  expect(held).toBe('unfinished'.length);
});
