import { concernRank, sortFindings } from '../findings/findings.ts';
import { type LinkReport, makeLinkReport } from './engine/linkReport.ts';
import { modelScoreFinding, shouldScoreLink } from './model/modelScore.ts';

/**
 * Judges the sites to which a link passes the user on as if their own links had been pasted. Mail filters and newsletters
 * wrap every link, so passing on to a site without warning signs is no warning sign itself.
 */
export async function judgeDestinations(
  report: LinkReport,
  scoreLink: (link: string) => Promise<number | null>,
): Promise<LinkReport> {
  const passesOn = report.findings.find(({ id }) => id === 'passesOn');
  if (!report.destination || passesOn?.concern !== 'notice') return report;

  let destination = await judgeDestinations(report.destination, scoreLink);
  if (shouldScoreLink(destination)) {
    const score = await scoreLink(destination.link);
    const finding = score === null ? null : modelScoreFinding(score);
    if (!finding) return report;
    destination = makeLinkReport({ ...destination, findings: sortFindings([...destination.findings, finding]) });
  }
  const isHarmless = concernRank(destination.verdict) < concernRank('notice');
  const findings = report.findings.map((finding) =>
    finding === passesOn && isHarmless ? { ...finding, concern: 'info' as const } : finding,
  );
  return makeLinkReport({ ...report, findings: sortFindings(findings), destination });
}
