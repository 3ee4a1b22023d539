/** Keeps track of the messages that a page has received but not processed yet. */
export function createSendWindow() {
  let sent: { bytes: number; memory: ArrayBuffer | undefined }[] = [];
  let bytes = 0;
  return {
    get count() {
      return sent.length;
    },
    get bytes() {
      return bytes;
    },
    add(size: number, memory?: ArrayBuffer): void {
      sent.push({ bytes: size, memory });
      bytes += size;
    },
    /** Returns the buffers of the messages that the page has processed. */
    taken(count: number): ArrayBuffer[] {
      const done = sent.splice(0, count);
      for (const one of done) bytes -= one.bytes;
      return done.flatMap(({ memory }) => memory ?? []);
    },
    clear(): void {
      sent = [];
      bytes = 0;
    },
  };
}
