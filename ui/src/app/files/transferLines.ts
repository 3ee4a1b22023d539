/** Interprets the messages of the backend's processes that transfer files. */

export type TransferFailure = 'no_answer' | 'unreachable' | 'timeout' | 'connection_lost' | 'transfer_failed';

/** The reason for a failure, if the line contains one. */
export function classifyTransferFailure(line: string): TransferFailure | null {
  const text = line
    .trim()
    .toLowerCase()
    .replace(/^error:\s*(?=error:)/, '');
  const coded = /^error:.+?_(no_answer|unreachable|timeout|connection_lost):from(?!\w)/s.exec(text)?.[1];
  if (coded) return coded as TransferFailure;
  return /^error:transfer_failed(:|$)/.test(text) ? 'transfer_failed' : null;
}

type SenderStatus = 'accepted' | 'completed' | 'refused' | 'cancelled' | 'error' | 'unknown';

/** Patterns for the start of a line come before others, because the rest of the line may be the name of a file. */
const SENDER_STATUSES: [SenderStatus, RegExp][] = [
  ['error', /^transfer[ _]error$/],
  ['completed', /^finished sending |^true$/],
  ['accepted', /^sending:|transfer accepted|_decision:y/],
  ['refused', /^refused$|transfer denied|transfer refused|_decision:n|:n:/],
  ['cancelled', /^aborted_by_(receiver|sender)/],
  ['error', /^error:/],
];

export function classifyQkdSenderStatus(line: string): SenderStatus {
  const text = line.trim().toLowerCase();
  if (classifyTransferFailure(text)) return 'error';
  return SENDER_STATUSES.find(([, pattern]) => pattern.test(text))?.[0] ?? 'unknown';
}

export const isErrorLine = (line: string): boolean => /^(transfer[ _]error$|error:)/i.test(line.trim());
