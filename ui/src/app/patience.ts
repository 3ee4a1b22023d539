import { t } from 'i18next';
import type { Clock } from './clock.ts';

/**
 * The host gives a silent backend two minutes. Nobody looks at a loading screen for that long, so the
 * client says much earlier that there is no answer.
 */
export const PATIENCE_MS = 20_000;

export const noAnswer = (): Error => new Error(t('fileCrypto.errors.service'));

export function withinPatience<T>(work: Promise<T>, clock: Clock, patience = PATIENCE_MS): Promise<T> {
  return new Promise((resolve, reject) => {
    const stopWaiting = clock.after(patience, () => reject(noAnswer()));
    work.then(resolve, reject).finally(stopWaiting);
  });
}
