/** The model's part in judging a link. */
import type { Concern, LinkFinding } from '../../findings/findings.ts';
import { fetchAsset, loadOnce } from '../../loadOnce.ts';
import { linkFinding } from '../engine/linkFinding.ts';
import type { LinkReport } from '../engine/linkReport.ts';
import { createUrlScorer, type UrlScorer } from './urlScorer.ts';

/** The page's one scorer. */
export const ensureUrlScorer = loadOnce(loadUrlScorer);

async function loadUrlScorer(): Promise<UrlScorer> {
  const [runtime, { modelUrl, tokenizerUrl, wasmUrl }] = await Promise.all([
    import('onnxruntime-web/wasm'),
    import('./linkModelAssets.ts'),
  ]);
  Object.assign(runtime.env.wasm, { numThreads: 1, proxy: false, wasmPaths: { wasm: wasmUrl } });
  const [model, tokenizer] = await Promise.all([fetchAsset(modelUrl), fetchAsset(tokenizerUrl)]);
  const scorer = await createUrlScorer(runtime, new Uint8Array(await model.arrayBuffer()), await tokenizer.json());
  // The first run takes many times as long as the others; the user shall not wait for it.
  await scorer.score('');
  return scorer;
}

export async function scoreLink(link: string): Promise<number | null> {
  const scorer = await ensureUrlScorer();
  return scorer ? scorer.score(link) : null;
}

/** Known brands' own sites need no guess. */
export const shouldScoreLink = (report: LinkReport): boolean =>
  report.isWeb && Boolean(report.host) && !isOfficialSite(report);

export const isOfficialSite = ({ findings }: LinkReport): boolean =>
  findings.some(({ id, concern }) => id === 'brand' && concern === 'reassuring');

export function concernForScore(score: number): Concern {
  if (score >= 0.97) return 'warning';
  return score >= 0.85 ? 'notice' : 'info';
}

export function modelScoreFinding(score: number): LinkFinding | null {
  if (!Number.isFinite(score)) return null;
  const concern = concernForScore(score);
  const detail = ({ warning: 'detailWarning', notice: 'detailNotice' } as const)[concern as 'warning' | 'notice'];
  const percent = Math.min(99, Math.max(1, Math.floor(score * 100)));
  return linkFinding('modelScore', concern, 'brain', { detail: detail ?? 'detail', args: { percent } });
}
