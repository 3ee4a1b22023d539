/**
 * The protocol between backend and host on the socket of a remote session. A message consists of the length of the rest
 * (4 bytes, little-endian), the length of the header (likewise), the header as JSON, and the payload.
 */
import type { Socket } from 'node:net';
import { recordOf } from '../fields.ts';

export type FramePipeHeader = { type?: unknown; [field: string]: unknown };

const LENGTH_BYTES = 4;
/** Larger than any picture, but small enough for memory. */
const LONGEST_FRAME = 256 * 1024 * 1024;
/** Large data belongs in the payload. */
const LONGEST_HEADER = 64 * 1024;

/**
 * Parses the messages of one connection. The returned function takes the next chunk, and returns false once the stream
 * is invalid and the connection has to be closed. Payloads are only valid during the call.
 */
export function createFrameReader(
  onMessage: (header: FramePipeHeader, payload: Buffer) => void,
  onError: (text: string) => void = () => {},
): (chunk: Buffer) => boolean {
  const received = createByteQueue();
  /** The number of bytes that the next step needs. */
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
 * A queue of received chunks. They are only joined when a whole message is there, in a buffer that is reused, so the
 * result is only valid until the next call.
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

/** Returns false when there is no connection. */
export function writeOScreenPipeMessage(
  connection: Socket | null,
  header: FramePipeHeader,
  payload?: Uint8Array,
): boolean {
  if (!connection || connection.destroyed) return false;
  connection.write(packFrame(header, payload));
  return true;
}
