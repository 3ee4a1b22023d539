import type { TFunction } from 'i18next';
import type { CSSProperties } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from '../../kit/tones.ts';
import { estimateCrackTime } from './crackTime.ts';
import { type PasswordStrength, STRENGTH_LEVELS } from './passwordStrength.ts';
import './strengthLine.css';

interface StrengthLineProps {
  strength: PasswordStrength;
  /** The required strength depends on the purpose of the password. */
  isWeak: boolean;
}

/** Shows how hard it is to guess a new password, as a bar and as text. */
export function StrengthLine({ strength: { bits, score }, isWeak }: StrengthLineProps) {
  const { t } = useTranslation();
  const reached = { '--reached': (score + 1) / STRENGTH_LEVELS.length } as CSSProperties;
  return (
    <div className={classNames('strength-line', isWeak && 'strength-line--weak')}>
      <span className="strength-line__measure" style={reached} aria-hidden="true" />
      <p>
        <strong>{t(`fileCrypto.strength.${STRENGTH_LEVELS[score] ?? 'veryWeak'}`)}</strong> {crackTimeText(t, bits)}
      </p>
    </div>
  );
}

function crackTimeText(t: TFunction, bits: number): string {
  const time = estimateCrackTime(bits);
  if (time.kind !== 'about') return t(`fileCrypto.strength.${time.kind}`);
  return t('fileCrypto.strength.guessedIn', {
    time: t(`fileCrypto.strength.about.${time.unit}`, { count: time.count }),
  });
}
