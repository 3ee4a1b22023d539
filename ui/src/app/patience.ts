import { t } from 'i18next';
import { type Clock, within } from './clock.ts';

/** The host waits two minutes for the backend. That is too long for a loading screen, so pages give up earlier. */
export const PATIENCE_MS = 20_000;

export const noAnswer = (): Error => new Error(t('common.noAnswer'));

/** Rejects if the work takes too long. */
export async function withinPatience<T>(work: Promise<T>, clock: Clock, patience = PATIENCE_MS): Promise<T> {
  const result = await within(patience, work, TOO_LATE, clock);
  if (result === TOO_LATE) throw noAnswer();
  return result;
}
const TOO_LATE = Symbol();
