const NEWLINE = 0x0a;

/**
 * Cuts a stream of bytes into lines and gives each one, decoded and trimmed, to `onLine`; empty ones are
 * dropped. Node's readline would also break lines at U+2028, which JSON texts may hold.
 *
 * The function returned takes the next bytes. It answers false once an unfinished line is longer than `maxBytes`.
 */
export function createLineReader(onLine: (line: string) => void, maxBytes = Number.POSITIVE_INFINITY) {
  let parts: Buffer[] = [];
  let held = 0;

  return (bytes: Buffer): boolean => {
    let start = 0;
    for (let end = bytes.indexOf(NEWLINE); end >= 0; end = bytes.indexOf(NEWLINE, start)) {
      if (held + end - start > maxBytes) return false;
      const line = Buffer.concat([...parts, bytes.subarray(start, end)])
        .toString()
        .trim();
      parts = [];
      held = 0;
      start = end + 1;
      if (line) onLine(line);
    }
    const rest = bytes.subarray(start);
    parts.push(rest);
    held += rest.length;
    return held <= maxBytes;
  };
}
