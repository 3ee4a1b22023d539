import type { ReactNode } from 'react';
import type { PcScanMode } from '../../../../../contract/endpoints/pcScan.ts';
import { TkPanel, TkRow } from '../../kit/tool/Rows.tsx';
import { useScanText } from './scanTexts.ts';

/** The areas that each type of check covers. */
const PC_SCAN_AREAS = {
  quick: [
    { id: 'user-folders', title: 'areaUserFolders', sub: 'areaUserFoldersSub' },
    { id: 'temp', title: 'areaTemp', sub: 'areaTempSub' },
  ],
  full: [
    { id: 'homes', title: 'areaHomes', sub: 'areaHomesSub' },
    { id: 'system', title: 'areaSystem', sub: 'areaSystemSub' },
  ],
} as const;

interface CoveredAreasProps {
  mode: PcScanMode;
  /** Shown before each area. */
  mark: ReactNode;
  action?: ReactNode;
}

export function CoveredAreas({ mode, mark, action }: CoveredAreasProps) {
  const t = useScanText();
  return (
    <TkPanel title={t('coversTitle')} action={action}>
      {PC_SCAN_AREAS[mode].map(({ id, title, sub }) => (
        <TkRow key={id} leading={mark} title={t(title)} sub={t(sub)} />
      ))}
    </TkPanel>
  );
}
