import type { Frame } from './webSocket.ts';

/** The messages between a page's bridge and the host. */
export type ToHost =
  [kind: 'request', id: number, channel: string, args: unknown[]] | [kind: 'message', channel: string, args: unknown[]];
export type ToPage =
  | [kind: 'answer', id: number, value: unknown]
  | [kind: 'failure', id: number, text: string]
  | [kind: 'push', channel: string, payload: unknown];

// Both functions also run inside pages, as source text, so they must not refer to anything outside.

/**
 * Serialises a value: first as JSON, then each byte array in it as a frame of its own, so that pictures are neither
 * copied nor encoded as text.
 */
export function pack(value: unknown): Frame[] {
  const bytes: Uint8Array<ArrayBuffer>[] = [];
  const withoutBytes = (part: unknown): unknown => {
    if (ArrayBuffer.isView(part)) {
      bytes.push(new Uint8Array(part.buffer as ArrayBuffer, part.byteOffset, part.byteLength));
      return { '\0bytes': bytes.length - 1 };
    }
    if (Array.isArray(part)) return part.map(withoutBytes);
    if (typeof part !== 'object' || part === null || 'toJSON' in part) return part;
    return Object.fromEntries(Object.entries(part).map(([key, entry]) => [key, withoutBytes(entry)]));
  };
  const text = JSON.stringify(withoutBytes(value));
  return [`${bytes.length}:${text}`, ...bytes];
}

/** Deserialises frames, and calls `receive` with each value once it is complete. */
export function createUnpacker(receive: (value: unknown) => void): (frame: Frame) => void {
  let text = '';
  let missing = 0;
  let bytes: Uint8Array[] = [];
  const restore = (_key: string, part: unknown) => {
    const at = typeof part === 'object' && part !== null && '\0bytes' in part ? part['\0bytes'] : undefined;
    return typeof at === 'number' ? bytes[at] : part;
  };
  return (frame) => {
    if (typeof frame === 'string') {
      const colon = frame.indexOf(':');
      missing = Number(frame.slice(0, colon));
      text = frame.slice(colon + 1);
      bytes = [];
    } else {
      bytes.push(frame);
      missing -= 1;
    }
    if (missing === 0) receive(bytes.length > 0 ? JSON.parse(text, restore) : JSON.parse(text));
  };
}
