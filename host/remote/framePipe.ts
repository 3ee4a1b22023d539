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

/**
 * Puts one connection's messages together again. The function that it returns takes what has just arrived, and
 * answers false once the stream is out of step: the connection is of no use then.
 */
export function createFrameReader(
  onMessage: (header: FramePipeHeader, payload: Buffer) => void,
  onError: (text: string) => void = () => {},
): (chunk: Buffer) => boolean {
  let chunks: Buffer[] = [];
  let pending = 0;
  let broken = false;
  const breakOff = (text: string) => {
    broken = true;
    chunks = [];
    onError(text);
    return false;
  };

  return (chunk) => {
    if (broken) return false;
    chunks.push(chunk);
    pending += chunk.length;
    while (pending >= LENGTH_BYTES) {
      const length = firstLength(chunks);
      if (length > LONGEST_FRAME) return breakOff(`frame of ${length} bytes`);
      // A picture comes in many chunks: they are joined once, when the last one is there.
      const end = LENGTH_BYTES + length;
      if (pending < end) return true;
      const joined = chunks.length === 1 && chunks[0] ? chunks[0] : Buffer.concat(chunks, pending);
      chunks = joined.length > end ? [joined.subarray(end)] : [];
      pending = joined.length - end;

      const frame = joined.subarray(LENGTH_BYTES, end);
      if (length < LENGTH_BYTES) return breakOff('frame shorter than its own header length field');
      const headerEnd = LENGTH_BYTES + frame.readUInt32LE();
      if (headerEnd > length) return breakOff('frame header length out of range');
      const header = parseHeader(frame.toString('utf8', LENGTH_BYTES, headerEnd), onError);
      if (header) onMessage(header, frame.subarray(headerEnd));
    }
    return true;
  };
}

/** It may be spread over several chunks. */
function firstLength(chunks: readonly Buffer[]): number {
  const [first] = chunks;
  if (first && first.length >= LENGTH_BYTES) return first.readUInt32LE();
  const start: number[] = [];
  for (const chunk of chunks) {
    start.push(...chunk.subarray(0, LENGTH_BYTES - start.length));
    if (start.length === LENGTH_BYTES) break;
  }
  return Buffer.from(start).readUInt32LE();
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
