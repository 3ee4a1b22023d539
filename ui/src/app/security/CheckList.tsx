import { Fragment } from 'react';
import { useTranslation } from 'react-i18next';
import { WaitingIcon } from '../kit/icons.ts';
import { UiCard, UiDivider } from '../kit/page/Card.tsx';
import { UiDisc, UiSpinner } from '../kit/page/Marks.tsx';
import { tintedToneClass } from '../kit/tones.ts';
import { CHECK_ICONS, resultLook } from './checkLook.ts';
import type { CheckId } from './checks.ts';
import { findCheckResult, type SecurityCheckResult } from './report.ts';
import { securityResultText } from './resultText.ts';
import type { SecurityCheckState } from './securityCheckState.ts';

export type CheckRowState =
  { kind: 'notChecked' | 'waiting' | 'checking' } | { kind: 'done'; result: SecurityCheckResult };

export function checkRowState({ progress, report }: SecurityCheckState, id: CheckId): CheckRowState {
  if (!progress) {
    const result = findCheckResult(report, id);
    return result ? { kind: 'done', result } : { kind: 'notChecked' };
  }
  const result = progress.finished.find((one) => one.id === id);
  if (result) return { kind: 'done', result };
  return { kind: progress.current === id ? 'checking' : 'waiting' };
}

interface SecurityCheckListProps {
  ids: readonly CheckId[];
  center: SecurityCheckState;
  onOpen: (id: CheckId) => void;
}

export const SecurityCheckList = ({ ids, center, onOpen }: SecurityCheckListProps) => (
  <UiCard padding={0} className="hs-list">
    {ids.map((id, index) => (
      <Fragment key={id}>
        {index > 0 && <UiDivider inset={62} />}
        <SecurityCheckRow id={id} center={center} onOpen={onOpen} />
      </Fragment>
    ))}
  </UiCard>
);

interface SecurityCheckRowProps {
  id: CheckId;
  center: SecurityCheckState;
  onOpen: (id: CheckId) => void;
}

/** A check and what it found; it opens the details, but not while a check runs. */
export function SecurityCheckRow({ id, center, onOpen }: SecurityCheckRowProps) {
  const { t, i18n } = useTranslation();
  const state = checkRowState(center, id);
  const look = state.kind === 'done' ? resultLook(state.result) : null;
  const isChecking = state.kind === 'checking';
  const details = {
    notChecked: () => t(`security.checks.${id}.summary`),
    waiting: () => '',
    checking: () => t('security.row.checking'),
    done: () => state.kind === 'done' && securityResultText(t, i18n.language, state.result),
  };
  const detail = details[state.kind]();
  return (
    <button
      type="button"
      className={`hs-row hs-row--${state.kind}`}
      disabled={center.progress !== null}
      onClick={() => onOpen(id)}
    >
      <UiDisc
        icon={CHECK_ICONS[id]}
        tone={look?.tone ?? (isChecking ? 'cyan' : 'soft')}
        glows={look?.glows ?? isChecking}
      />
      <span className="hs-row__copy">
        <span className="hs-row__title">{t(`security.checks.${id}.title`)}</span>
        {detail && (
          <span key={state.kind} className="hs-row__detail">
            {detail}
          </span>
        )}
      </span>
      <span className="hs-row__mark">
        {state.kind === 'notChecked' && center.loaded && t('security.row.notChecked')}
        {state.kind === 'waiting' && <WaitingIcon size={16} />}
        {isChecking && <UiSpinner size={15} />}
        {look && <look.Mark className={tintedToneClass(look.tone)} size={18} />}
      </span>
    </button>
  );
}
