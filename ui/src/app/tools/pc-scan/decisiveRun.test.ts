import { expect, test } from 'vitest';
import { decisiveRun } from './decisiveRun.ts';

const clean = { id: 'clean', findingsCount: 0 };
const pending = { id: 'pending', findingsCount: 2, state: 'done' as const };
const cancelled = { id: 'cancelled', findingsCount: 0, state: 'cancelled' as const };

test.each([
  ['findings that wait for a decision, before a newer clean run', [clean, pending, pending], 'pending'],
  ['what a cancelled run has found', [{ ...cancelled, findingsCount: 1 }, clean], 'cancelled'],
  ['not a cancelled run without findings', [cancelled, clean], 'clean'],
  ['nothing else', [cancelled], undefined],
])('what counts is %s', (_, runs, id) => {
  expect(decisiveRun(runs)?.id).toBe(id);
});
