const LINE_FEED = 0x0a;

/**
 * Splits a stream of bytes into lines. Complete lines are decoded as UTF-8, trimmed, and passed on unless they are
 * empty. The returned function takes the next chunk, and returns the number of bytes that are buffered for an
 * incomplete line.
 */
export function createLineReader(onLine: (line: string) => void): (chunk: Buffer) => number {
  let unfinished: Buffer[] = [];
  let held = 0;

  return (chunk) => {
    let start = 0;
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, start)) {
      const line = Buffer.concat([...unfinished, chunk.subarray(start, end)])
        .toString('utf8')
        .trim();
      unfinished = [];
      held = 0;
      start = end + 1;
      if (line) onLine(line);
    }
    if (start < chunk.length) {
      unfinished.push(chunk.subarray(start));
      held += chunk.length - start;
    }
    return held;
  };
}
