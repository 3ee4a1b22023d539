import type { TermFrameMessage } from '../../contract/index.ts';

const TERM_BUFFER_MAX_MESSAGES = 2000;
const TERM_BUFFER_MAX_BYTES = 8 * 1024 * 1024;
const LEAST_BYTES = 64;

export const termMessageBytes = (message: TermFrameMessage): number =>
  (message.type === 'data' && message.bytes.length) || LEAST_BYTES;

/** Messages that wait for a terminal's page. When there are too many, the oldest output is dropped first. */
export function createTerminalHold() {
  let messages: TermFrameMessage[] = [];
  let bufferedBytes = 0;
  return {
    /** Returns false when it is full and nothing can be dropped. */
    add(message: TermFrameMessage): boolean {
      messages.push(message);
      bufferedBytes += termMessageBytes(message);
      while (messages.length > TERM_BUFFER_MAX_MESSAGES || bufferedBytes > TERM_BUFFER_MAX_BYTES) {
        const oldest = messages.findIndex(({ type }) => type === 'data');
        if (oldest < 0) return false;
        for (const dropped of messages.splice(oldest, 1)) bufferedBytes -= termMessageBytes(dropped);
      }
      return true;
    },
    takeAll(): TermFrameMessage[] {
      const taken = messages;
      messages = [];
      bufferedBytes = 0;
      return taken;
    },
  };
}
