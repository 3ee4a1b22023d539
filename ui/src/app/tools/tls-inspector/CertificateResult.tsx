import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TlsReport } from '../../../../../contract/index.ts';
import { TkPanel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';
import { type Concern, highestConcern } from '../findings/findings.ts';
import { LinkVerdictBanner, type VerdictTone } from '../findings/LinkVerdictBanner.tsx';
import { quotedArgs } from '../findings/quoted.ts';
import { CertificateCard } from './CertificateCard.tsx';
import { ChainOfTrust } from './ChainOfTrust.tsx';
import { type CertificateFinding, certificateFindings } from './certificateFindings.ts';

const TLS_VERDICT_STYLES = {
  danger: { tone: 'danger', key: 'danger' },
  warning: { tone: 'warning', key: 'warning' },
  notice: { tone: 'notice', key: 'notice' },
  info: { tone: 'reassuring', key: 'trusted' },
  reassuring: { tone: 'reassuring', key: 'trusted' },
} as const satisfies Record<Concern, { tone: VerdictTone; key: string }>;

export function CertificateResult({ report }: { report: TlsReport }) {
  const { t } = useTranslation();
  const [now] = useState(Date.now);
  const findings = certificateFindings(report, now);
  const { tone, key } = TLS_VERDICT_STYLES[highestConcern('info', ...findings.map(({ concern }) => concern))];
  return (
    <>
      <LinkVerdictBanner tone={tone} title={t(`tls.verdict.${key}.title`)} message={t(`tls.verdict.${key}.message`)} />
      <CertificateCard report={report} now={now} />
      {findings.length > 0 && (
        <TkPanel>
          {findings.map((finding) => (
            <CertificateFindingRow key={finding.id} {...finding} />
          ))}
        </TkPanel>
      )}
      {report.chain.length > 1 && <ChainOfTrust chain={report.chain} />}
    </>
  );
}

function CertificateFindingRow({ id, concern, Icon, args }: CertificateFinding) {
  const { t } = useTranslation();
  const words = quotedArgs(args);
  return (
    <FindingRow
      concern={concern}
      Icon={Icon}
      title={t(`tls.findings.${id}.title`, words)}
      detail={t(`tls.findings.${id}.detail`, words)}
    />
  );
}
