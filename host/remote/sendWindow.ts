/** What was sent to a page that it has yet to be done with. */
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
    /** The page is done with the oldest ones, so many. */
    taken(count: number): void {
      for (const size of sizes.splice(0, count)) bytes -= size;
    },
    clear(): void {
      sizes = [];
      bytes = 0;
    },
  };
}
