/** Rates how much an address resembles those of malicious links. */
import type { InferenceSession, Tensor } from 'onnxruntime-web/wasm';
import { type BpeTokenizer, createBpeTokenizer, MAX_TOKENS, PAD_ID } from './bpeTokenizer.ts';

export interface UrlScorer {
  /** Returns a number from 0 to 1, or null if the model fails. */
  score(link: string): Promise<number | null>;
}

/** The parts of the model runtime that are used. */
export interface ModelRuntime {
  InferenceSession: { create(model: Uint8Array): Promise<Pick<InferenceSession, 'run'>> };
  Tensor: new (type: 'int64', data: BigInt64Array, dims: readonly number[]) => Tensor;
}

export async function createUrlScorer(
  runtime: ModelRuntime,
  model: Uint8Array,
  tokenizerJson: unknown,
): Promise<UrlScorer> {
  const tokenizer = createBpeTokenizer(tokenizerJson);
  const session = await runtime.InferenceSession.create(model);
  const run = async (link: string) => {
    const { ids, mask } = modelInput(tokenizer, link);
    const tensorOf = (data: BigInt64Array) => new runtime.Tensor('int64', data, [1, MAX_TOKENS]);
    const output = await session.run({ input_ids: tensorOf(ids), attention_mask: tensorOf(mask) });
    const score = Number(output.score?.data[0]);
    return score >= 0 && score <= 1 ? score : null;
  };
  // The runtime only supports one run at a time.
  let lastRun: Promise<unknown> = Promise.resolve();
  return {
    score(link) {
      const answer = lastRun.then(() => run(link)).catch(() => null);
      lastRun = answer;
      return answer;
    },
  };
}

function modelInput(tokenizer: BpeTokenizer, link: string) {
  const tokens = tokenizer.encode(link);
  const ids = new BigInt64Array(MAX_TOKENS).fill(BigInt(PAD_ID));
  const mask = new BigInt64Array(MAX_TOKENS);
  for (const [at, id] of tokens.entries()) {
    ids[at] = BigInt(id);
    mask[at] = 1n;
  }
  return { ids, mask };
}
