/** Requests that all start at once would also share their time limit. */
const AT_A_TIME = 8;

/** Like `Promise.all`, but only works on a few items at a time, and starts no more once one has failed. */
export async function fewAtATime<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = [...items.entries()].reverse();
  const takeTurns = async () => {
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const [at, item] = next;
      results[at] = await work(item);
    }
  };
  try {
    await Promise.all(Array.from({ length: AT_A_TIME }, takeTurns));
    return results;
  } finally {
    waiting.length = 0;
  }
}
