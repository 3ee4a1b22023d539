/*
 * Follows an address through the URL model: into tokens, through the scorer and the worker's
 * queue, and from a score to a finding. Small objects with prepared answers take the place of the
 * ONNX runtime and the worker, so the results depend only on the code around the model.
 */
import { describe, expect, test } from 'vitest';
import { createBpeTokenizer } from './bpeTokenizer.ts';
import { modelScoreFinding, scorerOf } from './modelScore.ts';
import { createUrlScorer, type ModelRuntime } from './urlScorer.ts';

/**
 * In UTF-8, the text "é" is two bytes, written as Ã and ©, so it gives 17 and 18. An id of 19
 * would mean that characters were looked up instead of bytes.
 */
const vocab = { a: 10, b: 11, ab: 12, abab: 13, c: 14, '/': 15, Ģ: 16, Ã: 17, '©': 18, é: 19 };
/**
 * A merge's rank is its place in the list. The last two entries are malformed and must not disturb
 * the others.
 */
const tokenizerJson = { model: { vocab, merges: [['ab', 'ab'], 'a b', 7, ['x']] } };

describe('the tokens of an address', () => {
  const { encode } = createBpeTokenizer(tokenizerJson);

  // Each result starts with 1 and ends with 2. Symbols outside the vocabulary become 0, such as
  // the space and the question mark here.
  test.each([
    ['', [1, 2]],
    ['AB/c', [1, 12, 15, 14, 2]],
    // "ab ab" comes first in the list, but only exists once "a b" has been joined.
    ['abab ababa', [1, 13, 0, 13, 10, 2]],
    ['?é', [1, 0, 17, 18, 2]],
  ])('%s', (text, ids) => expect(encode(text)).toEqual(ids));

  test('a long address is cut off', () => {
    const ids = encode('c/'.repeat(50_000));
    expect(ids).toHaveLength(128);
    // Each character is one token, and 126 fit between the first and last id. The 126th is a
    // slash.
    expect(ids.slice(-2)).toEqual([15, 2]);
  });

  test('other files are rejected', () => {
    for (const json of [null, {}, { model: { vocab } }, { model: { merges: [] } }]) {
      expect(() => createBpeTokenizer(json)).toThrow('not a byte-level BPE tokenizer.json');
    }
  });
});

describe('the scorer', () => {
  test('scores one link at a time, and continues after a failure', async () => {
    const inputs: unknown[] = [];
    const answers = [new Error('out of memory'), 0.5, Number.NaN, 1.5];
    let running = 0;
    const runtime = {
      Tensor: class {
        data: BigInt64Array;
        dims: readonly number[];
        constructor(_type: string, data: BigInt64Array, dims: readonly number[]) {
          this.data = data;
          this.dims = dims;
        }
      },
      InferenceSession: {
        create: async () => ({
          async run(input: Record<string, { data: BigInt64Array; dims: number[] }>) {
            expect(++running).toBe(1);
            inputs.push(input);
            // Keeps the run open briefly, so that an overlapping one would raise the counter to 2.
            await Promise.resolve();
            running--;
            const answer = answers.shift();
            if (answer instanceof Error) throw answer;
            return { score: { data: [answer] } };
          },
        }),
      },
    } as unknown as ModelRuntime;
    const scorer = await createUrlScorer(runtime, new Uint8Array(), tokenizerJson);
    const scores = await Promise.all(['c', 'ab', 'b', 'a'].map((link) => scorer.score(link)));
    expect(scores).toEqual([null, 0.5, null, null]);

    // The second input is "ab": three ids, then padding with 3, which the mask marks with 0.
    const { input_ids, attention_mask } = inputs[1] as Record<string, { data: BigInt64Array; dims: number[] }>;
    expect(input_ids?.dims).toEqual([1, 128]);
    expect(Array.from(input_ids?.data ?? [])).toEqual([1n, 12n, 2n, ...Array(125).fill(3n)]);
    expect(Array.from(attention_mask?.data ?? [])).toEqual([1n, 1n, 1n, ...Array(125).fill(0n)]);
  });

  test('gives each link its own answer, and none from a worker that cannot start', async () => {
    const asked: string[] = [];
    const worker = { postMessage: (link: string) => asked.push(link) } as unknown as Worker;
    const { score } = scorerOf(worker);
    const scores = Promise.all(['first', 'second', 'third'].map(score));
    worker.onmessage?.({ data: 0.1 } as MessageEvent);
    worker.onmessage?.({ data: null } as MessageEvent);
    // The third question is still open, and its promise would never settle without this.
    worker.onerror?.({} as ErrorEvent);
    expect(await scores).toEqual([0.1, null, null]);
    expect(asked).toEqual(['first', 'second', 'third']);
  });

  // Percentages are rounded down, so 0.9699 does not show the 97 of a warning. In floating point,
  // 0.29 * 100 is just below 29, hence 28. A 0 is raised to 1.
  test.each([
    [0.97, 'warning', 97],
    [0.9699, 'notice', 96],
    [0.85, 'notice', 85],
    [0.8499, 'info', 84],
    [0.29, 'info', 28],
    [0.004, 'info', 1],
    [0.999, 'warning', 99],
  ])('a score of %d is a %s of %d%%', (score, concern, percent) => {
    expect(modelScoreFinding(score)).toMatchObject({ concern, args: { percent } });
  });
});
