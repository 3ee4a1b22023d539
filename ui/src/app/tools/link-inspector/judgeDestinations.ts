import { concernRank, sortFindings } from '../findings/findings.ts';
import { type LinkReport, makeLinkReport, withDestinations } from './engine/linkReport.ts';
import { modelScoreFinding, shouldScoreLink, trustPlatform } from './model/modelScore.ts';

type ScoreLink = (link: string) => Promise<number | null>;

/** Crafted links can contain thousands, which would keep the model busy. */
const MOST_JUDGED = 5;

/**
 * Judges the sites to which a link passes the user on as if their own links had been pasted. Mail filters and
 * newsletters wrap every link, so passing on to sites without warning signs is no warning sign itself.
 */
export async function judgeDestinations(report: LinkReport, scoreLink: ScoreLink): Promise<LinkReport> {
  const destinations = await Promise.all(
    report.destinations.map((next, at) => (at < MOST_JUDGED ? withScore(next, scoreLink) : next)),
  );
  const isHarmless = destinations.every(
    (next) => concernRank(next.verdict) < concernRank('notice') && (hasScore(next) || !shouldScoreLink(next)),
  );
  return withDestinations(report, destinations, isHarmless ? 'info' : 'notice');
}

/** Adds the URL model's finding to the report itself. */
export async function withScore(report: LinkReport, scoreLink: ScoreLink): Promise<LinkReport> {
  const score = shouldScoreLink(report) ? await scoreLink(report.link) : null;
  const finding = score === null ? null : modelScoreFinding(score);
  if (!finding) return report;
  const trusted = trustPlatform(report, score);
  return makeLinkReport({ ...trusted, findings: sortFindings([...trusted.findings, finding]) });
}

const hasScore = ({ findings }: LinkReport): boolean => findings.some(({ id }) => id === 'modelScore');
