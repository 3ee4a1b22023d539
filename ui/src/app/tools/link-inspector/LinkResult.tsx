import { useTranslation } from 'react-i18next';
import { TkPanel } from '../../kit/tool/Rows.tsx';
import { LinkVerdictBanner } from '../findings/LinkVerdictBanner.tsx';
import type { LinkReport } from './engine/linkReport.ts';
import type { LinkInspection } from './inspection.ts';
import { LinkFindingRow } from './LinkFindingRow.tsx';
import { LinkAddress, LinkOnwardReports, LinkTrailPanel, RevealBlock } from './LinkParts.tsx';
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
      <LinkOnwardReports reports={report.destinations} heading={t('links.onward.leadsTo')} />
      {report.isShortened && !trail && <RevealBlock isFollowing={isFollowing} onFollow={onFollow} />}
      {trail && <LinkTrailPanel trail={trail} />}
      {trail && trail.hops.length > 1 && finalReport && (
        <LinkOnwardReports reports={[finalReport, ...finalReport.destinations]} heading={t('links.onward.finalSite')} />
      )}
    </>
  );
}
