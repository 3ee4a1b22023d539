import { useState } from 'react';
import { systemClock } from '../../clock.ts';
import type { ToolScreenProps } from '../../kit/tool/ToolContext.ts';
import { ViewStack } from '../../kit/ViewStack.tsx';
import { useStore } from '../../store.ts';
import { useWhileSeen } from '../useWhileSeen.ts';
import { HistoryView } from './HistoryView.tsx';
import { ResultsView } from './ResultsView.tsx';
import { RunningView } from './RunningView.tsx';
import { SetUpView } from './SetUpView.tsx';
import { PcScanController, type PcScanState } from './scanController.ts';
import './pcScan.css';

/** Checks this computer for threats, now or on a schedule. */
export default function PcScanWidget({ onBack }: ToolScreenProps) {
  const [scan] = useState(() => new PcScanController(systemClock));
  const View = useStore(scan.state, viewAbove);
  useWhileSeen(scan.watch);
  return (
    <ViewStack top={View && <View key={View.name} scan={scan} onBack={onBack} />}>
      <SetUpView scan={scan} onBack={onBack} />
    </ViewStack>
  );
}

function viewAbove({ status, opened, showsHistory }: PcScanState) {
  if (status?.state === 'running') return RunningView;
  if (opened) return ResultsView;
  return showsHistory ? HistoryView : null;
}
