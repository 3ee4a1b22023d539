const GUESSES_PER_SECOND = 1e10;

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const YEAR = 365.25 * DAY;

const UNITS = [
  { unit: 'seconds', length: 1, below: MINUTE },
  { unit: 'minutes', length: MINUTE, below: HOUR },
  { unit: 'hours', length: HOUR, below: DAY },
  { unit: 'days', length: DAY, below: YEAR },
  { unit: 'years', length: YEAR, below: 100 * YEAR },
] as const;

type CrackTime =
  { kind: 'instant' | 'centuries' } | { kind: 'about'; unit: (typeof UNITS)[number]['unit']; count: number };

/** The average time that a fast attacker needs to guess the password. */
export function estimateCrackTime(bits: number): CrackTime {
  const seconds = 2 ** bits / 2 / GUESSES_PER_SECOND;
  if (seconds < 1) return { kind: 'instant' };
  const fitting = UNITS.find(({ below }) => seconds < below);
  if (!fitting) return { kind: 'centuries' };
  return { kind: 'about', unit: fitting.unit, count: Math.round(seconds / fitting.length) };
}
