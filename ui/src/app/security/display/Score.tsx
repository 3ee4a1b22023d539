/** The components that draw a score. They read from left to right in every language. */
import { type CSSProperties, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from '../../kit/tones.ts';
import { formatNumber } from '../formats.ts';
import type { ScoreGrade } from '../securityScore.ts';
import './score.css';

const VERDICT_TONES = { good: 'green', fair: 'amber', atRisk: 'red' } as const;
export const verdictTone = (grade: ScoreGrade) => VERDICT_TONES[grade];

interface AnimatedIntegerProps {
  value: number;
  /** The final value. Its width is reserved, so that nothing beside the number moves. */
  target?: number;
}

export function AnimatedInteger({ value, target = value }: AnimatedIntegerProps) {
  const { language } = useTranslation().i18n;
  const shown = (number: number) => formatNumber(language, Math.round(number) || 0);
  return (
    <span className="score-number" data-room={shown(target)}>
      {shown(value)}
    </span>
  );
}

const RING_SIZE = 190;
const RING_STROKE = 14;
const RING_RADIUS = RING_SIZE / 2;
const RING_CIRCUMFERENCE = 2 * Math.PI * RING_RADIUS;
/** A circle that starts at the top. */
const RING_ARC_PATH = `M${RING_RADIUS} 0A${RING_RADIUS} ${RING_RADIUS} 0 0 1 ${RING_RADIUS} ${RING_SIZE}A${RING_RADIUS} ${RING_RADIUS} 0 0 1 ${RING_RADIUS} 0`;

const asFraction = (fill: number) => Math.min(1, Math.max(0, fill || 0));

interface ScoreRingProps {
  /** From 0 to 1. */
  fill: number;
  /** Shows a beam that rotates inside the ring. */
  scanning?: boolean;
  /** The ring pulses once for each new number, except 0. */
  pulseKey?: number;
}

export function ScoreRing({ fill, scanning = false, pulseKey = 0 }: ScoreRingProps) {
  const gradient = useId();
  const part = asFraction(fill);
  return (
    <div className="score-ring" dir="ltr" aria-hidden="true">
      {scanning && (
        <span className="score-ring__scan">
          <span className="score-ring__glow" />
          <span className="score-ring__sweep" />
        </span>
      )}
      <svg viewBox={`0 0 ${RING_SIZE} ${RING_SIZE}`} fill="none" strokeWidth={RING_STROKE}>
        <title>{''}</title>
        <circle className="score-ring__groove" cx={RING_RADIUS} cy={RING_RADIUS} r={RING_RADIUS} />
        {part > 0.0005 && (
          <>
            <linearGradient id={gradient} gradientUnits="userSpaceOnUse" x1="0" y1="0" x2="0" y2={RING_SIZE}>
              <stop className="score-ring__from" />
              <stop className="score-ring__to" offset="1" />
            </linearGradient>
            <path
              d={RING_ARC_PATH}
              stroke={`url(#${gradient})`}
              strokeLinecap="round"
              strokeDasharray={`${part * RING_CIRCUMFERENCE} ${RING_CIRCUMFERENCE}`}
            />
          </>
        )}
      </svg>
      {pulseKey !== 0 && <span key={pulseKey} className="score-ring__pulse" />}
    </div>
  );
}

export function ScoreBar({ fill, height = 10 }: { fill: number; height?: number }) {
  const part = asFraction(fill);
  const style = { '--score-fill': `${part * 100}%`, '--score-height': `${height}px` } as CSSProperties;
  return (
    <div className="score-bar" dir="ltr" style={style} aria-hidden="true">
      <span className="score-bar__fill" />
      {part > 0.01 && <span className="score-bar__dot" />}
    </div>
  );
}

/** A glowing sphere in the tone of its parent. It turns once when it appears, and continuously while `turning`. */
export const ScoreOrb = ({ size = 116, turning = false }: { size?: number; turning?: boolean }) => (
  <div
    className={classNames('score-orb', turning && 'score-orb--turning')}
    style={{ width: size, height: size }}
    aria-hidden="true"
  >
    <span className="score-orb__base" />
    <span className="score-orb__halo" />
    <span className="score-orb__sharp" />
    <span className="score-orb__inner" />
    <span className="score-orb__static" />
    <span className="score-orb__core" />
  </div>
);
