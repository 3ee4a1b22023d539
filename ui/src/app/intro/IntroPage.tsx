import type { TFunction } from 'i18next';
import { CircuitShieldEmblem } from '../art/CircuitShieldEmblem.tsx';
import { classNames } from '../kit/tones.ts';
import { headlineSeparator, type IntroPageEntry, introPageTexts } from './introTexts.ts';

interface IntroPageProps {
  page: IntroPageEntry;
  motion: '' | 'enter-forward' | 'enter-back' | 'leave-forward' | 'leave-back';
  headingId: string;
  language: string;
  requiresAccount: boolean;
  t: TFunction;
}

export function IntroPage({ page, motion, headingId, language, requiresAccount, t }: IntroPageProps) {
  const leaving = motion.startsWith('leave');
  const texts = introPageTexts(page, requiresAccount);
  return (
    <div className={classNames('intro-page', motion && `intro-page--${motion}`)} aria-hidden={leaving || undefined}>
      <CircuitShieldEmblem className="intro-page__emblem" emblem={page.emblem} />
      <div className="intro-page__words">
        <h1 className="intro-headline" id={leaving ? undefined : headingId}>
          {t(texts.title)}
          {headlineSeparator(language)}
          <span className="intro-headline__accent">{t(texts.accent)}</span>
        </h1>
        <p className="intro-page__text">{t(texts.text)}</p>
      </div>
    </div>
  );
}
