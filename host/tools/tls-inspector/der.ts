/** A minimal parser for the encoding of certificates (DER, X.690). */

export interface DerElement {
  tag: number;
  /** Including its tag and length. */
  whole: Buffer;
  value: Buffer;
}

/** The element at the offset; null if it is invalid or incomplete. */
export function readTlv(bytes: Buffer, offset = 0): DerElement | null {
  const [tag, first] = bytes.subarray(offset, offset + 2);
  if (tag === undefined || first === undefined) return null;
  const lengthBytes = first < 0x80 ? 0 : first & 0x7f;
  const start = offset + 2 + lengthBytes;
  if (lengthBytes > 4 || first === 0x80 || start > bytes.length) return null;
  const end = start + (lengthBytes ? bytes.readUIntBE(offset + 2, lengthBytes) : first);
  return end > bytes.length ? null : { tag, whole: bytes.subarray(offset, end), value: bytes.subarray(start, end) };
}

/** All elements in a sequence of bytes. */
export function children(bytes: Buffer | undefined): DerElement[] {
  const found: DerElement[] = [];
  let offset = 0;
  for (;;) {
    const element = bytes && readTlv(bytes, offset);
    if (!element) return found;
    found.push(element);
    offset += element.whole.length;
  }
}

/** Converts an object identifier to its dotted form. */
export function decodeOid(bytes: Uint8Array): string {
  const numbers: bigint[] = [];
  let number = 0n;
  for (const byte of bytes) {
    number = (number << 7n) | BigInt(byte & 0x7f);
    if (byte & 0x80) continue;
    numbers.push(number);
    number = 0n;
  }
  const [first, ...rest] = numbers;
  if (first === undefined) return '';
  // The first two numbers are encoded as one.
  const root = first < 80n ? first / 40n : 2n;
  return [root, first - root * 40n, ...rest].join('.');
}
