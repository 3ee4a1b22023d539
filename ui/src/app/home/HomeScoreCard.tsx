import { useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { introStore } from '../intro/introStore.ts';
import { ChevronEndIcon } from '../kit/icons.ts';
import { UiCard, UiStatTile } from '../kit/page/Card.tsx';
import { classNames, tintedToneClass, toneClass } from '../kit/tones.ts';
import { easeOut } from '../security/display/easing.ts';
import { AnimatedInteger, ScoreBar, ScoreOrb, verdictTone } from '../security/display/Score.tsx';
import { useAnimatedNumber } from '../security/display/useAnimatedNumber.ts';
import { formatLastCheckTime, formatNumber } from '../security/formats.ts';
import { SecurityRunButton } from '../security/RunButton.tsx';
import type { SecurityCheckState } from '../security/securityCheckState.ts';
import { scoreCounts, scoreGrade, securityScore } from '../security/securityScore.ts';

/** The first score appears later if the launch animation is shown. */
let startsWithLaunch = introStore.getState().launching;

interface HomeScoreCardProps {
  checkState: SecurityCheckState;
  onOpen: () => void;
  onRun: () => void;
}

/** A summary of the last security check. */
export function HomeScoreCard({ checkState, onOpen, onRun }: HomeScoreCardProps) {
  const { t, i18n } = useTranslation();
  const { report, progress, loaded } = checkState;
  const score = report ? securityScore(report.results) : 0;
  const shown = useShownScore(report?.checkedAt ?? '', score);
  const { passed, scoredCount, warnings } = scoreCounts(report?.results ?? []);
  const grade = scoreGrade(score);
  const tone = verdictTone(grade);
  const number = (value: number) => formatNumber(i18n.language, value);
  const counts = { passed: number(passed), total: number(scoredCount) };
  return (
    <UiCard className={classNames('home-score', toneClass(report ? tone : 'cyan'))} padding={16}>
      <div className="home-score__head">
        <button
          type="button"
          className="home-score__open"
          aria-description={t('home.score.openDetails')}
          onClick={onOpen}
        >
          <span title={t('home.score.openDetails')}>{t('home.score.title')}</span>
          <ChevronEndIcon size={14} />
        </button>
        {report && (
          <>
            <span className="home-score__number" dir="ltr">
              <AnimatedInteger value={shown} target={score} />
              <small>/{number(100)}</small>
            </span>
            <p className={tintedToneClass(tone)}>
              {t('home.score.verdictLine', { verdict: t(`security.verdict.${grade}`), ...counts })}
            </p>
          </>
        )}
        {!report && loaded && <h2 className="home-score__invitation">{t('home.score.firstRunTitle')}</h2>}
        <SecurityRunButton
          checkState={checkState}
          labels={{
            first: t('home.score.runFirst'),
            again: t('home.score.runAgain'),
            running: t('home.score.running'),
          }}
          className="home-score__run"
          onClick={onRun}
        />
      </div>
      <ScoreOrb turning={progress !== null} />
      <ScoreBar fill={shown / 100} />
      <div className="home-score__tiles">
        <UiStatTile title={t('home.score.passed')} value={report ? `${counts.passed}/${counts.total}` : '–'} />
        <UiStatTile title={t('home.score.warnings')} value={report ? number(warnings) : '–'} />
        <UiStatTile title={t('home.score.lastCheck')} value={lastCheck()} />
      </div>
    </UiCard>
  );

  function lastCheck(): string {
    if (report) return formatLastCheckTime(i18n.language, report.checkedAt);
    return loaded ? t('home.score.never') : '–';
  }
}

/** Counts up from 0 for each new report. If the score of a report changes, it moves from the old to the new value. */
function useShownScore(checkedAt: string, score: number): number {
  const number = useAnimatedNumber();
  const shownReport = useRef('');
  const follow = useEffectEvent(() => {
    if (!checkedAt) return;
    const isNew = checkedAt !== shownReport.current;
    shownReport.current = checkedAt;
    if (!isNew) {
      number.animateTo(score, { duration: 800, easing: easeOut });
      return;
    }
    number.setNow(0);
    number.animateTo(score, { duration: 1600, delay: startsWithLaunch ? 1100 : 300, easing: easeOut });
    startsWithLaunch = false;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the animation starts when these change
  useEffect(() => follow(), [checkedAt, score]);
  return number.value;
}
