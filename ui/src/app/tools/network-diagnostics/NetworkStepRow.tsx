import { useTranslation } from 'react-i18next';
import type { NetworkTestId, NetworkTestResult } from '../../../../../contract/index.ts';
import {
  CompanyIcon,
  ErrorIcon,
  GlobeIcon,
  type IconComponent,
  InfoIcon,
  LockIcon,
  MaskIcon,
  NetworkIcon,
  RouteIcon,
  SearchIcon,
  SuccessIcon,
  TransferIcon,
  WarningIcon,
} from '../../kit/icons.ts';
import { TkSpinner } from '../../kit/tool/Messages.tsx';
import { FindingRow } from '../findings/FindingRow.tsx';
import type { Concern } from '../findings/findings.ts';
import type { NetworkStep } from './networkRun.ts';
import { networkTestDetail } from './networkTexts.ts';

const STEP_ICONS: Record<NetworkTestId, IconComponent> = {
  connection: NetworkIcon,
  lookups: SearchIcon,
  honestAnswers: MaskIcon,
  roundTrip: TransferIcon,
  secureConnections: LockIcon,
  plainTraffic: GlobeIcon,
  proxy: RouteIcon,
  server: CompanyIcon,
};

const STATUS_STYLES: Record<NetworkTestResult['status'], { tone: Concern; Mark?: IconComponent }> = {
  passed: { tone: 'reassuring', Mark: SuccessIcon },
  notice: { tone: 'notice', Mark: InfoIcon },
  warning: { tone: 'warning', Mark: WarningIcon },
  failed: { tone: 'danger', Mark: ErrorIcon },
  info: { tone: 'info' },
};

/** A test, with its description or its result. */
export function NetworkStepRow({ id, state, result }: NetworkStep) {
  const { t } = useTranslation();
  const { tone, Mark } = STATUS_STYLES[result?.status ?? 'info'];
  const isRunning = state === 'running';
  const line = {
    waiting: () => t(`netDiag.tests.${id}.summary`),
    running: () => <span className="nd-step__testing">{t('netDiag.testing')}</span>,
    skipped: () => t('netDiag.detail.skipped'),
    done: () => result && networkTestDetail(t, id, result),
  };
  return (
    <FindingRow
      className={`nd-step nd-step--${state}`}
      concern={isRunning ? 'notice' : tone}
      Icon={STEP_ICONS[id]}
      title={t(`netDiag.tests.${id}.title`)}
      detail={line[state]()}
      mark={isRunning ? <TkSpinner size={14} /> : Mark && <Mark className="nd-step__mark" />}
    />
  );
}
