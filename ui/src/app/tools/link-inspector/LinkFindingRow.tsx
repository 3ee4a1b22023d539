import { useTranslation } from 'react-i18next';
import { FindingRow } from '../findings/FindingRow.tsx';
import { findingIcon } from '../findings/findingIcon.ts';
import type { LinkFinding } from '../findings/findings.ts';
import { quotedArgs } from '../findings/quoted.ts';

export function LinkFindingRow({ finding }: { finding: LinkFinding }) {
  const { t } = useTranslation();
  const { concern, icon, titleKey, detailKey } = finding;
  const args = quotedArgs(finding.args);
  return (
    <FindingRow concern={concern} Icon={findingIcon(icon)} title={t(titleKey, args)} detail={t(detailKey, args)} />
  );
}
