import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { comeIntoView } from '../kit/comeIntoView.ts';
import { ShieldIcon, SuccessIcon } from '../kit/icons.ts';
import { usePrefersReducedMotion } from '../kit/media.ts';
import { UiCard } from '../kit/page/Card.tsx';
import { UiDisc } from '../kit/page/Marks.tsx';
import { classNames, tintedToneClass } from '../kit/tones.ts';
import { CHECK_COUNT, MALWARE_CHECK_ID } from './checks.ts';
import { AnimatedInteger, ScoreRing, verdictTone } from './display/Score.tsx';
import { formatDateTime, formatNumber } from './formats.ts';
import { HeroTrail } from './HeroTrail.tsx';
import { SecurityRunButton } from './RunButton.tsx';
import type { RunProgress } from './report.ts';
import type { SecurityCheckState } from './securityCheckState.ts';
import { scoreCounts, scoreGrade, securityScore } from './securityScore.ts';
import { useHeroMotion } from './useHeroMotion.ts';

interface SecurityHeroProps {
  checkState: SecurityCheckState;
  onStart: () => void;
}

/** The score, the progress of a running check, and the button that starts one. */
export function SecurityHero({ checkState, onStart }: SecurityHeroProps) {
  const { t, i18n } = useTranslation();
  const isStill = usePrefersReducedMotion();
  const { report, progress } = checkState;
  const score = report ? securityScore(report.results) : 0;
  const motion = useHeroMotion(checkState, score);
  const isRunning = progress !== null;
  const grade = scoreGrade(score);
  const number = (value: number) => formatNumber(i18n.language, value);
  return (
    <UiCard className="hs-hero" padding={16}>
      {/* The tray can start a check while the page is scrolled down. */}
      <div className="hs-hero__dial" ref={isRunning ? comeIntoView : undefined}>
        <ScoreRing fill={motion.ring} scanning={isRunning && !isStill} pulseKey={motion.pulses} />
        <div className="hs-hero__centre">
          {isRunning && (
            <>
              <span className="hs-hero__fraction" dir="ltr">
                <AnimatedInteger value={progress.finished.length} target={CHECK_COUNT} />
                <span>/</span>
                <span>{number(CHECK_COUNT)}</span>
              </span>
              <span className="hs-hero__caption">{t('security.hero.checks')}</span>
            </>
          )}
          {!isRunning && report && (
            <>
              <span className="hs-hero__number" dir="ltr">
                <AnimatedInteger value={motion.score} target={score} />
                <small>/{number(100)}</small>
              </span>
              <strong className={classNames('hs-hero__verdict', tintedToneClass(verdictTone(grade)))}>
                {t(`security.verdict.${grade}`)}
              </strong>
            </>
          )}
          {!isRunning && !report && checkState.loaded && (
            <>
              <UiDisc icon={ShieldIcon} size={64} />
              <span className="hs-hero__caption">{t('security.hero.notChecked')}</span>
            </>
          )}
        </div>
      </div>
      <HeroStatus checkState={checkState} isComplete={motion.complete} />
      <HeroTrail checkState={checkState} />
      <SecurityRunButton
        checkState={checkState}
        labels={{
          first: t('security.hero.start'),
          again: t('security.hero.again'),
          running: t('security.hero.running'),
        }}
        className="hs-hero__start"
        onClick={onStart}
      />
    </UiCard>
  );
}

/** Memoised, because the hero renders with every step of the ring's animation. */
const HeroStatus = memo(function HeroStatus({
  checkState,
  isComplete,
}: {
  checkState: SecurityCheckState;
  isComplete: boolean;
}) {
  const { t, i18n } = useTranslation();
  const look = classNames(
    'hs-hero__status',
    !checkState.report && 'hs-hero__status--first',
    checkState.runError && tintedToneClass('amber'),
  );
  const number = (value: number) => formatNumber(i18n.language, value);
  return (
    <p className={look} role="status">
      {checkState.progress ? (
        <>
          {/* Screen readers announce the start and the end of a check, but not each of its many steps. */}
          <span className="visually-hidden">{t('security.hero.running')}</span>
          <span aria-hidden="true">{stepLine(checkState.progress)}</span>
        </>
      ) : (
        statusLine()
      )}
    </p>
  );

  function stepLine({ current }: RunProgress) {
    if (current === MALWARE_CHECK_ID) return t('security.hero.checkingThreats');
    if (!current) return t('security.hero.checkingGeneric');
    return t('security.hero.checking', { name: t(`security.checks.${current}.title`) });
  }

  function statusLine() {
    const { runError, report, loaded } = checkState;
    if (runError) return t('security.hero.failed');
    if (!report) return loaded && t('security.hero.intro');
    if (isComplete) {
      const score = securityScore(report.results);
      return (
        <span className="hs-hero__complete">
          <SuccessIcon size={16} />
          {t('security.hero.complete')}
          {/* The ring shows the score, but counts up to it. */}
          <span className="visually-hidden">
            {` · ${number(score)}/${number(100)} · ${t(`security.verdict.${scoreGrade(score)}`)}`}
          </span>
        </span>
      );
    }
    const { passed, scoredCount } = scoreCounts(report.results);
    return t('security.hero.last', {
      date: formatDateTime(i18n.language, report.checkedAt),
      passed: number(passed),
      total: number(scoredCount),
    });
  }
});
