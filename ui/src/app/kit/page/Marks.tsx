import type { CSSProperties, ReactNode } from 'react';
import type { IconComponent } from '../icons.ts';
import { classNames, toneClass } from '../tones.ts';

interface UiDiscProps {
  /** The same as `Icon`. */
  icon?: IconComponent;
  Icon?: IconComponent;
  tone?: string;
  size?: number;
  glows?: boolean;
  className?: string;
}

/** An icon on a round background of the same tone. */
export function UiDisc({ icon, Icon = icon, tone = 'cyan', size = 36, glows = true, className }: UiDiscProps) {
  const style = { '--q-disc-size': `${size}px` } as CSSProperties;
  const glow = glows && tone !== 'soft';
  return (
    <span className={classNames('q-disc', toneClass(tone), className)} style={style} aria-hidden="true">
      {Icon && <Icon className={classNames('q-disc__icon', glow && 'q-glow')} />}
    </span>
  );
}

interface UiChipProps {
  /** Without a tone the chip is neutral. */
  tone?: string;
  icon?: IconComponent;
  children?: ReactNode;
}

export function UiChip({ tone, icon: Icon, children }: UiChipProps) {
  return (
    <span className={classNames('q-chip', tone && `q-chip--tinted ${toneClass(tone)}`)}>
      {Icon && <Icon className="q-chip__icon" />}
      <span className="q-chip__text">{children}</span>
    </span>
  );
}

interface UiSpinnerProps {
  size?: number;
  width?: number;
  tone?: string;
  /** For a spinner on a button that is filled with the accent colour. */
  onAccent?: boolean;
}

export function UiSpinner({ size = 14, width = 2, tone = 'cyan', onAccent = false }: UiSpinnerProps) {
  const style = { '--q-spinner-size': `${size}px`, '--q-spinner-width': `${width}px` } as CSSProperties;
  const look = onAccent ? 'q-spinner--on-accent' : toneClass(tone);
  return <span className={`q-spinner ${look}`} style={style} aria-hidden="true" />;
}
