/** Scores links with the URL model, and turns the score into a finding. */
import { type LinkFinding, sortFindings } from '../../findings/findings.ts';
import { loadOnce } from '../../loadOnce.ts';
import { linkFinding } from '../engine/linkFinding.ts';
import { type LinkReport, makeLinkReport, officialBrand } from '../engine/linkReport.ts';
import { isFreeHost } from '../engine/tenants.ts';
import type { UrlScorer } from './urlScorer.ts';

/** The whole page shares one scorer. */
export const ensureUrlScorer = loadOnce(loadUrlScorer);

async function loadUrlScorer(): Promise<UrlScorer> {
  const worker = new Worker(new URL('./scorerWorker.ts', import.meta.url), { type: 'module' });
  const scorer = scorerOf(worker);
  // The first run is many times slower than later ones, so it is done before the user needs a score.
  if ((await scorer.score('')) === null) {
    worker.terminate();
    throw new Error('The URL model does not run.');
  }
  return scorer;
}

/** The worker answers in the order of the questions, unless it cannot start. */
export function scorerOf(worker: Worker): UrlScorer {
  const waiting: ((score: number | null) => void)[] = [];
  worker.onmessage = ({ data }: MessageEvent<number | null>) => waiting.shift()?.(data);
  worker.onerror = () => {
    for (const answer of waiting.splice(0)) answer(null);
  };
  return {
    score(link) {
      worker.postMessage(link);
      return new Promise((resolve) => waiting.push(resolve));
    },
  };
}

export async function scoreLink(link: string): Promise<number | null> {
  const scorer = await ensureUrlScorer();
  return scorer ? scorer.score(link) : null;
}

/** Official sites of known brands need no score. */
export const shouldScoreLink = (report: LinkReport): boolean =>
  report.isWeb && Boolean(report.host) && !isOfficialSite(report) && !belongsToCustomer(report);

/** The names of a service's customers say little, and the model warns of too many that are ordinary. */
const belongsToCustomer = ({ findings }: LinkReport): boolean =>
  findings.some(({ id, concern }) => id === 'platform' && concern === 'info');

export const isOfficialSite = (report: LinkReport): boolean => officialBrand(report) !== undefined;

function concernForScore(score: number) {
  if (score >= 0.97) return 'warning';
  return score >= 0.85 ? 'notice' : 'info';
}

/** The words follow the percentage: "little resemblance" would contradict one of 66 %. */
function scoreDetail(score: number) {
  if (concernForScore(score) === 'warning') return 'detailWarning';
  return score >= 0.5 ? 'detailNotice' : 'detail';
}

export function modelScoreFinding(score: number): LinkFinding | null {
  if (!Number.isFinite(score)) return null;
  const concern = concernForScore(score);
  const percent = Math.min(99, Math.max(1, Math.floor(score * 100)));
  return linkFinding('modelScore', concern, 'brain', { detail: scoreDetail(score), args: { percent } });
}

/**
 * Platforms have many ordinary blogs and projects, which the model tells from most scams there. It has no such say on
 * free hosts, where scams prevail.
 */
export function trustPlatform(report: LinkReport, score: number | null): LinkReport {
  if (score === null || score >= 0.1) return report;
  const findings = report.findings.map((finding) =>
    finding.id === 'platform' && !isFreeHost(String(finding.args.suffix))
      ? { ...finding, concern: 'info' as const }
      : finding,
  );
  return makeLinkReport({ ...report, findings: sortFindings(findings) });
}
