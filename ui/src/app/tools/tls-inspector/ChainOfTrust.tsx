import { useTranslation } from 'react-i18next';
import type { CertificateSummary } from '../../../../../contract/index.ts';
import { GlobeIcon, LinkIcon, SecurityIcon } from '../../kit/icons.ts';
import { TkPanel, TkSectionLabel } from '../../kit/tool/Rows.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';
import { formatCertDate } from './formatCertDate.ts';

/** The certificates from the site's own to that of the authority, each one signed by the next. */
export function ChainOfTrust({ chain }: { chain: readonly CertificateSummary[] }) {
  const { t } = useTranslation();
  return (
    <>
      <TkSectionLabel>{t('tls.chain.title')}</TkSectionLabel>
      <TkPanel>
        {chain.map(({ fingerprint, displayName, notAfter }, at) => (
          <FindingRow
            key={fingerprint}
            concern={at === 0 ? 'notice' : 'info'}
            Icon={at === 0 ? GlobeIcon : at === chain.length - 1 ? SecurityIcon : LinkIcon}
            title={<bdi>{displayName}</bdi>}
            detail={notAfter !== null && t('tls.chain.until', { date: formatCertDate(notAfter) })}
          />
        ))}
      </TkPanel>
    </>
  );
}
