import { useTranslation } from 'react-i18next';
import { TkPanel } from '../../kit/tool/Rows.tsx';
import { LinkVerdictBanner } from '../findings/LinkVerdictBanner.tsx';
import type { LinkReport } from './engine/linkReport.ts';
import type { LinkInspection } from './inspection.ts';
import { LinkFindingRow } from './LinkFindingRow.tsx';
import { LinkAddress, LinkOnwardReport, LinkTrailPanel, RevealBlock } from './LinkParts.tsx';
import { judgeInspection, LINK_VERDICT_STYLES } from './verdict.ts';

interface LinkResultProps {
  report: LinkReport;
  inspection: LinkInspection;
  onFollow: () => void;
}

/** Everything that is known about the link. */
export function LinkResult({ report, inspection, onFollow }: LinkResultProps) {
  const { t } = useTranslation();
  const { trail, finalReport, isFollowing } = inspection;
  const { verdict, isChecking, findings } = judgeInspection(inspection);
  const { tone, key } = isChecking ? ({ tone: 'pending', key: 'checking' } as const) : LINK_VERDICT_STYLES[verdict];
  return (
    <>
      <LinkVerdictBanner
        tone={tone}
        title={t(`links.verdict.${key}.title`)}
        message={t(`links.verdict.${key}.message`)}
      />
      <LinkAddress report={report} />
      {findings.length > 0 && (
        <TkPanel>
          {findings.map((finding) => (
            <LinkFindingRow key={finding.id} finding={finding} />
          ))}
        </TkPanel>
      )}
      {withoutRepeats(report.destinations).map((destination) => (
        <LinkOnwardReport key={destination.link} report={destination} heading={t('links.onward.leadsTo')} />
      ))}
      {report.isShortened && !trail && <RevealBlock isFollowing={isFollowing} onFollow={onFollow} />}
      {trail && <LinkTrailPanel trail={trail} />}
      {trail && trail.hops.length > 1 && finalReport && (
        <LinkOnwardReport report={finalReport} heading={t('links.onward.finalSite')} />
      )}
    </>
  );
}

/** Sign-in pages often name several pages of the same site. */
const withoutRepeats = (reports: readonly LinkReport[]): LinkReport[] => [
  ...new Map(reports.map((report) => [`${report.verdict} ${report.owner ?? report.host}`, report])).values(),
];
