import { expect, test } from 'vitest';
import type { TermFrameMessage } from '../../contract/index.ts';
import { createTerminalHold } from './terminalHold.ts';

const sessionId = 's1';
const data = (bytes: number): TermFrameMessage => ({ sessionId, type: 'data', bytes: new Uint8Array(bytes) });
const closed: TermFrameMessage = { sessionId, type: 'closed' };

test.each([
  ['messages', 2001, 1, 1999],
  ['bytes', 129, 64 * 1024, 127],
])('with too many %s, only the oldest output is dropped', (_name, count, bytes, left) => {
  const hold = createTerminalHold();
  hold.add(closed);
  for (let at = 0; at < count; at += 1) expect(hold.add(data(bytes))).toBe(true);
  const kept = hold.takeAll();
  expect([kept[0], kept.length]).toEqual([closed, left + 1]);
});

test('messages other than output are never dropped', () => {
  const hold = createTerminalHold();
  const added = Array.from({ length: 2001 }, () => hold.add(closed));
  expect(added.indexOf(false)).toBe(2000);
});
