import { createHash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

// The server side of the WebSocket protocol (RFC 6455). The package `ws` unmasks data byte by byte, which made it three
// times slower for pages to send pictures.

/** The content of one WebSocket message: text or bytes. */
export type Frame = string | Uint8Array<ArrayBuffer>;

export interface WebSocketConnection {
  send(frame: Frame): void;
  onMessage(receive: (frame: Frame) => void): void;
  onClose(closed: () => void): void;
  close(): void;
}

const operation = { continuation: 0, text: 1, binary: 2, close: 8, ping: 9, pong: 10 };
const LAST_PART = 0x80;
/** A constant of the protocol. */
const HANDSHAKE = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';
const LARGEST_PART = 256 * 1024 * 1024;

export function acceptWebSocket(request: IncomingMessage, socket: Duplex, protocol: string): WebSocketConnection {
  const accept = createHash('sha1').update(`${request.headers['sec-websocket-key']}${HANDSHAKE}`).digest('base64');
  socket.write(
    `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n` +
      `Sec-WebSocket-Accept: ${accept}\r\nSec-WebSocket-Protocol: ${protocol}\r\n\r\n`,
  );

  const write = (kind: number, payload: Uint8Array) => {
    socket.cork();
    socket.write(partHeader(kind, payload.length));
    socket.write(payload);
    socket.uncork();
  };
  return {
    send: (frame) =>
      typeof frame === 'string' ? write(operation.text, Buffer.from(frame)) : write(operation.binary, frame),
    onMessage: (receive) => void socket.on('data', inPieces(readMessages(receive, write, () => socket.destroy()))),
    onClose: (closed) => void socket.once('close', closed),
    close: () => void socket.destroy(),
  };
}

function partHeader(kind: number, length: number): Buffer {
  const header = Buffer.alloc(length < 126 ? 2 : length < 65536 ? 4 : 10);
  header[0] = LAST_PART | kind;
  header[1] = Math.min(length, header.length === 10 ? 127 : 126);
  if (header.length === 4) header.writeUInt16BE(length, 2);
  if (header.length === 10) header.writeBigUInt64BE(BigInt(length), 2);
  return header;
}

/** Parses messages. It yields the number of bytes that it needs next, and receives exactly that many. */
function* readMessages(
  receive: (frame: Frame) => void,
  reply: (kind: number, payload: Uint8Array) => void,
  refuse: () => void,
): Generator<number, never, Buffer<ArrayBuffer>> {
  let kind = operation.text;
  let parts: Buffer<ArrayBuffer>[] = [];
  for (;;) {
    const start = yield 2;
    const opcode = start.readUInt8(0) & 0x0f;
    let length = start.readUInt8(1) & 0x7f;
    if (length === 126) length = (yield 2).readUInt16BE();
    else if (length === 127) length = Number((yield 8).readBigUInt64BE());
    if (length > LARGEST_PART) {
      refuse();
      length = 0;
    }
    const mask = yield 4;
    const payload = unmask(yield length, mask);

    if (opcode === operation.close) reply(operation.close, payload);
    if (opcode === operation.ping) reply(operation.pong, payload);
    if (opcode > operation.binary) continue;
    if (opcode !== operation.continuation) kind = opcode;
    parts.push(payload);
    if ((start.readUInt8(0) & LAST_PART) === 0) continue;
    const whole = parts.length === 1 ? payload : Buffer.concat(parts);
    parts = [];
    receive(kind === operation.text ? whole.toString() : whole);
  }
}

/** Supplies a reader with the number of bytes that it asks for, regardless of how they arrive. */
function inPieces(reader: Generator<number, never, Buffer<ArrayBuffer>>): (chunk: Buffer) => void {
  let piece = Buffer.allocUnsafeSlow(reader.next().value);
  let filled = 0;
  return (chunk) => {
    let at = 0;
    while (at < chunk.length || piece.length === 0) {
      const taken = chunk.copy(piece, filled, at);
      at += taken;
      filled += taken;
      if (filled < piece.length) return;
      piece = Buffer.allocUnsafeSlow(reader.next(piece).value);
      filled = 0;
    }
  };
}

/** Unmasks in place, four bytes at a time. */
function unmask(payload: Buffer<ArrayBuffer>, mask: Buffer): Buffer<ArrayBuffer> {
  const words = new Uint32Array(payload.buffer, 0, payload.length >> 2);
  const key = mask.readUInt32LE();
  for (let at = 0; at < words.length; at += 1) words[at] = (words[at] ?? 0) ^ key;
  for (let at = words.length * 4; at < payload.length; at += 1) payload[at] = (payload[at] ?? 0) ^ (mask[at & 3] ?? 0);
  return payload;
}
