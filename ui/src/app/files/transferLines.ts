/** What the workers that carry a file say of it, line by line. */

export type TransferFailure = 'no_answer' | 'unreachable' | 'timeout' | 'connection_lost' | 'transfer_failed';

/** Why a transfer failed, when the line says it. */
export function classifyTransferFailure(line: string): TransferFailure | null {
  const text = line
    .trim()
    .toLowerCase()
    .replace(/^error:\s*(?=error:)/, '');
  const coded = /^error:.+?_(no_answer|unreachable|timeout|connection_lost):from(?!\w)/s.exec(text)?.[1];
  if (coded) return coded as TransferFailure;
  return /^error:transfer_failed(:|$)/.test(text) ? 'transfer_failed' : null;
}

type SenderNews = 'accepted' | 'completed' | 'refused' | 'cancelled' | 'error' | 'unknown';

/** What a line begins with counts before what stands in it: that may be the name of a file. */
const SENDER_NEWS: [SenderNews, RegExp][] = [
  ['error', /^transfer[ _]error$/],
  ['completed', /^finished sending |^true$/],
  ['accepted', /^sending:|transfer accepted|_decision:y/],
  ['refused', /^refused$|transfer denied|transfer refused|_decision:n|:n:/],
  ['cancelled', /^aborted_by_(receiver|sender)/],
  ['error', /^error:/],
];

export function classifyQkdSenderStatus(line: string): SenderNews {
  const text = line.trim().toLowerCase();
  if (classifyTransferFailure(text)) return 'error';
  return SENDER_NEWS.find(([, pattern]) => pattern.test(text))?.[0] ?? 'unknown';
}

export const isErrorLine = (line: string): boolean => /^(transfer[ _]error$|error:)/i.test(line.trim());
