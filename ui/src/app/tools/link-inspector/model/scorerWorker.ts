/** Runs the URL model in a thread of its own, because starting it takes up to a second. Answers links in their order. */
import * as runtime from 'onnxruntime-web/wasm';
import { fetchAsset } from '../../loadOnce.ts';
import { modelUrl, tokenizerUrl, wasmUrl } from './linkModelAssets.ts';
import { createUrlScorer, type UrlScorer } from './urlScorer.ts';

const loading = loadUrlScorer().catch(() => null);

self.onmessage = async ({ data: link }: MessageEvent<string>) => {
  const scorer = await loading;
  self.postMessage(scorer && (await scorer.score(link)));
};

async function loadUrlScorer(): Promise<UrlScorer> {
  Object.assign(runtime.env.wasm, { numThreads: 1, proxy: false, wasmPaths: { wasm: wasmUrl } });
  const [model, tokenizer] = await Promise.all([fetchAsset(modelUrl), fetchAsset(tokenizerUrl)]);
  return createUrlScorer(runtime, new Uint8Array(await model.arrayBuffer()), await tokenizer.json());
}
