import { expect, test } from 'vitest';
import { parseTransferQuestion } from './transferQuestion.ts';

test.each([
  ['From: LNX-1, File: a.pdf, Size: 2048', ['LNX-1', 'a.pdf', '2048']],
  ['from : LNX-1,filename : a, b.pdf,FILE SIZE:1,024', ['LNX-1', 'a, b.pdf', '1,024']],
  ['From: LNX-1, File: Sizes, Size: 1, Size: 5', ['LNX-1', 'Sizes, Size: 1', '5']],
  ['From: LNX-1, File: a, File: b, Size: 5', ['LNX-1', 'a, File: b', '5']],
  ['From: From: LNX-1, File: Filename: a, Size: File size: 5', ['LNX-1', 'a', '5']],
  ['From: LNX-1, Size: 5, File: a', null],
  ['Ben sends a.pdf', null],
])('%s', (text, parts) => {
  const question = parseTransferQuestion(text);
  expect(question && [question.senderId, question.fileName, question.size]).toEqual(parts);
});
