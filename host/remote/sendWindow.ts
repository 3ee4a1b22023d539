/** What was sent to a page that it has yet to be done with, the oldest first. */
export function createSendWindow() {
  let sizes: number[] = [];
  let bytes = 0;
  return {
    get count() {
      return sizes.length;
    },
    get bytes() {
      return bytes;
    },
    add(size: number): void {
      sizes.push(size);
      bytes += size;
    },
    taken(count: number): void {
      for (const size of sizes.splice(0, count)) bytes -= size;
    },
    clear(): void {
      sizes = [];
      bytes = 0;
    },
  };
}
