/** Sends input to the shell of the other computer, in order and in chunks that the backend accepts. */
import { errorText, fetchEndpointRecord } from '../../requests.ts';

const TERMINAL_INPUT_CHUNK_BYTES = 16_384;

export interface TerminalInputResult {
  ok: boolean;
  error: string;
  /** The number of bytes that have arrived. */
  delivered: number;
  /** Only a part of the input has arrived. */
  partial: boolean;
}

/** The last unfinished task of each session. */
const queues = new Map<string, Promise<unknown>>();

/** Runs the task after all earlier ones of the session, even if they have failed. */
function queueTerminalWork<T>(sessionId: string, task: () => Promise<T>): Promise<T> {
  const work = (queues.get(sessionId) ?? Promise.resolve()).then(task);
  const over = work.then(
    () => {},
    () => {},
  );
  queues.set(sessionId, over);
  void over.then(() => queues.get(sessionId) === over && queues.delete(sessionId));
  return work;
}

export const sendTerminalInput = (sessionId: string, bytes: Uint8Array): Promise<TerminalInputResult> =>
  queueTerminalWork(sessionId, async () => {
    for (let delivered = 0; delivered < bytes.length; delivered += TERMINAL_INPUT_CHUNK_BYTES) {
      const error = await sendChunk(sessionId, bytes.subarray(delivered, delivered + TERMINAL_INPUT_CHUNK_BYTES));
      if (error) return { ok: false, error, delivered, partial: delivered > 0 };
    }
    return { ok: true, error: '', delivered: bytes.length, partial: false };
  });

/** Returns an error text, which is empty if the chunk has arrived. */
async function sendChunk(sessionId: string, chunk: Uint8Array): Promise<string> {
  const data = btoa(Array.from(chunk, (byte) => String.fromCharCode(byte)).join(''));
  try {
    const { error, status, reason } = await fetchEndpointRecord('POST /term/input', {
      json: { session_id: sessionId, data },
    });
    if (error) return String(error);
    return status === undefined || status === 'ok' ? '' : String(reason || status);
  } catch (error) {
    return errorText(error);
  }
}

export function sendTerminalResize(sessionId: string, cols: number, rows: number): void {
  fetchEndpointRecord('POST /term/resize', { json: { session_id: sessionId, cols, rows } }).catch(() => {});
}
