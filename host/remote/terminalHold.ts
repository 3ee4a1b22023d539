import type { TermFrameMessage } from '../../contract/index.ts';

export const TERM_BUFFER_MAX_MESSAGES = 2000;
export const TERM_BUFFER_MAX_BYTES = 8 * 1024 * 1024;
const LEAST_BYTES = 64;

export const termMessageBytes = (message: TermFrameMessage): number =>
  (message.type === 'data' && message.bytes.length) || LEAST_BYTES;

/** Messages of a terminal that wait for its page, the oldest first. What a shell wrote long ago goes before the rest. */
export function createTerminalHold() {
  let messages: TermFrameMessage[] = [];
  let bufferedBytes = 0;
  return {
    /** False when it is full of what must not be dropped. */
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
