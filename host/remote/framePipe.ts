/**
 * What the backend and the host write on a session's own socket. A message is the length of all that follows it
 * (4 bytes, little-endian), the length of its header (the same), the header as JSON, and bytes up to its end.
 */
import type { Socket } from 'node:net';
import { recordOf } from '../fields.ts';

export type FramePipeHeader = { type?: unknown; [field: string]: unknown };

const LENGTH_BYTES = 4;
/** Larger than any picture, and small enough to be held. */
const LONGEST_FRAME = 256 * 1024 * 1024;
/** What is long goes behind the header. */
const LONGEST_HEADER = 64 * 1024;

/**
 * Puts one connection's messages together again. The function that it returns takes what has just arrived, and
 * answers false once the stream is out of step: the connection is of no use then. A payload must be copied by whoever
 * needs it after the call.
 */
export function createFrameReader(
  onMessage: (header: FramePipeHeader, payload: Buffer) => void,
  onError: (text: string) => void = () => {},
): (chunk: Buffer) => boolean {
  const received = createByteQueue();
  /** Until so many bytes are there, there is nothing to look at. */
  let needed = LENGTH_BYTES;
  let broken = false;
  const breakOff = (text: string) => {
    broken = true;
    received.clear();
    onError(text);
    return false;
  };

  return (chunk) => {
    if (broken) return false;
    received.add(chunk);
    while (received.length >= needed) {
      const length = received.peek(LENGTH_BYTES).readUInt32LE();
      if (length > LONGEST_FRAME) return breakOff(`frame of ${length} bytes`);
      needed = LENGTH_BYTES + length;
      if (received.length < needed) return true;
      needed = LENGTH_BYTES;
      const frame = received.take(LENGTH_BYTES + length).subarray(LENGTH_BYTES);
      if (length < LENGTH_BYTES) return breakOff('frame shorter than its own header length field');
      const headerEnd = LENGTH_BYTES + frame.readUInt32LE();
      if (headerEnd > Math.min(length, LONGEST_HEADER)) return breakOff('frame header length out of range');
      const header = parseHeader(frame.toString('utf8', LENGTH_BYTES, headerEnd), onError);
      if (header) onMessage(header, frame.subarray(headerEnd));
    }
    return true;
  };
}

/**
 * Bytes in the chunks in which they came. A picture has many: they are joined once, in a buffer that is used again and
 * again, so what is taken is good until the next time.
 */
function createByteQueue() {
  let chunks: Buffer[] = [];
  let length = 0;
  let joined = Buffer.alloc(0);

  function peek(count: number): Buffer {
    const [first] = chunks;
    if (first && first.length >= count) return first.subarray(0, count);
    if (joined.length < count) joined = Buffer.allocUnsafeSlow(count);
    let filled = 0;
    for (const chunk of chunks) {
      filled += chunk.copy(joined, filled, 0, count - filled);
      if (filled === count) break;
    }
    return joined.subarray(0, count);
  }

  return {
    get length() {
      return length;
    },
    peek,
    add(chunk: Buffer): void {
      chunks.push(chunk);
      length += chunk.length;
    },
    take(count: number): Buffer {
      const taken = peek(count);
      length -= count;
      let rest = count;
      const left = chunks.findIndex((chunk) => {
        if (chunk.length > rest) return true;
        rest -= chunk.length;
        return false;
      });
      chunks = left < 0 ? [] : chunks.slice(left);
      if (chunks[0] && rest > 0) chunks[0] = chunks[0].subarray(rest);
      return taken;
    },
    clear(): void {
      chunks = [];
      length = 0;
    },
  };
}

function parseHeader(text: string, onError: (text: string) => void): FramePipeHeader | undefined {
  try {
    const header = recordOf(JSON.parse(text));
    if (!header) throw new Error('no JSON object');
    return header;
  } catch (error) {
    onError(`unparseable frame header: ${(error as Error).message}`);
    return undefined;
  }
}

export function packFrame(header: FramePipeHeader, payload: Uint8Array = new Uint8Array()): Buffer {
  const text = Buffer.from(JSON.stringify(header));
  const lengths = Buffer.alloc(2 * LENGTH_BYTES);
  lengths.writeUInt32LE(LENGTH_BYTES + text.length + payload.length, 0);
  lengths.writeUInt32LE(text.length, LENGTH_BYTES);
  return Buffer.concat([lengths, text, payload]);
}

/** False, and nothing written, when there is nobody to write to. */
export function writeOScreenPipeMessage(
  connection: Socket | null,
  header: FramePipeHeader,
  payload?: Uint8Array,
): boolean {
  if (!connection || connection.destroyed) return false;
  connection.write(packFrame(header, payload));
  return true;
}
