import { type CSSProperties, memo } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames, toneClass } from '../kit/tones.ts';
import { checkRowState } from './CheckList.tsx';
import { resultLook } from './checkLook.ts';
import { SECURITY_CHECKS } from './checks.ts';
import { verdictTone } from './display/Score.tsx';
import { formatDate, formatNumber } from './formats.ts';
import type { ScoreHistoryEntry } from './report.ts';
import type { SecurityCheckState } from './securityCheckState.ts';
import { scoreGrade } from './securityScore.ts';

/** The row below the ring: a mark for each check, or the previous scores if there are several. */
export const HeroTrail = memo(function HeroTrail({ checkState }: { checkState: SecurityCheckState }) {
  const { progress, history } = checkState;
  return (
    <div className="hs-trail">
      {!progress && history.length > 1 ? <ScoreHistory history={history} /> : <CheckMarks checkState={checkState} />}
    </div>
  );
});

/** Hidden from screen readers, because the list of checks says the same in words. */
const CheckMarks = ({ checkState }: { checkState: SecurityCheckState }) => (
  <div className="hs-marks" aria-hidden="true">
    {SECURITY_CHECKS.map(({ id }) => {
      const state = checkRowState(checkState, id);
      const tone = state.kind === 'done' && toneClass(resultLook(state.result).tone);
      return <span key={id} className={classNames(`hs-marks__${state.kind}`, tone)} />;
    })}
  </div>
);

function ScoreHistory({ history }: { history: readonly ScoreHistoryEntry[] }) {
  const { t, i18n } = useTranslation();
  return (
    <ol className="hs-history" dir="ltr" aria-label={t('home.score.title')}>
      {history.map(({ at, score }) => {
        const words = `${formatDate(i18n.language, at)} · ${formatNumber(i18n.language, score)}`;
        const style = { '--score': score } as CSSProperties;
        return (
          <li key={at} className={toneClass(verdictTone(scoreGrade(score)))} style={style} title={words}>
            <span className="visually-hidden">{words}</span>
          </li>
        );
      })}
    </ol>
  );
}
