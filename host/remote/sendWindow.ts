/** What was sent to a page that it has yet to be done with, the oldest first. */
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
    /** Answers the memory of what the page is done with. */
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
