import type { ReactNode } from 'react';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import { useStore } from '../../store.ts';
import type { PcScanController } from './scanController.ts';

export interface ScanViewProps {
  scan: PcScanController;
  onBack?: () => void;
}

/** The frame of all views of the tool, which also shows errors. */
export function ScanScreen({
  scan,
  onBack,
  footer,
  children,
}: ScanViewProps & { footer: ReactNode; children: ReactNode }) {
  const failure = useStore(scan.failures.text);
  return (
    <TkTool className="pc-scan-tool" header={<TkHeader onBack={onBack} />} footer={footer}>
      <TkNotice onClose={scan.failures.clear}>{failure}</TkNotice>
      {children}
    </TkTool>
  );
}
