import { concernRank, sortFindings } from '../findings/findings.ts';
import { type LinkReport, makeLinkReport, passesOnFinding, worstFirst } from './engine/linkReport.ts';
import { modelScoreFinding, shouldScoreLink } from './model/modelScore.ts';

type ScoreLink = (link: string) => Promise<number | null>;

/** Crafted links can contain thousands, which would keep the model busy. */
const MOST_JUDGED = 5;

/**
 * Judges the sites to which a link passes the user on as if their own links had been pasted. Mail filters and newsletters
 * wrap every link, so passing on to sites without warning signs is no warning sign itself.
 */
export async function judgeDestinations(report: LinkReport, scoreLink: ScoreLink): Promise<LinkReport> {
  const judged = await Promise.all(
    report.destinations.map((destination, at) => (at < MOST_JUDGED ? judgeLink(destination, scoreLink) : destination)),
  );
  const destinations = worstFirst(judged);
  const [worst] = destinations;
  if (!worst) return report;
  const isHarmless = destinations.every(
    (destination) =>
      concernRank(destination.verdict) < concernRank('notice') &&
      (hasScore(destination) || !shouldScoreLink(destination)),
  );
  const findings = report.findings.map((finding) =>
    finding.id === 'passesOn' ? passesOnFinding(worst, isHarmless ? 'info' : 'notice') : finding,
  );
  return makeLinkReport({ ...report, findings: sortFindings(findings), destinations });
}

/** Adds the URL model's finding to the report itself. */
export async function judgeLink(report: LinkReport, scoreLink: ScoreLink): Promise<LinkReport> {
  const judged = await judgeDestinations(report, scoreLink);
  const score = shouldScoreLink(judged) ? await scoreLink(judged.link) : null;
  const finding = score === null ? null : modelScoreFinding(score);
  return finding ? makeLinkReport({ ...judged, findings: sortFindings([...judged.findings, finding]) }) : judged;
}

const hasScore = ({ findings }: LinkReport): boolean => findings.some(({ id }) => id === 'modelScore');
