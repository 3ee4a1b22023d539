import { t } from 'i18next';
import { noAnswer } from './patience.ts';
import { errorText } from './requests.ts';

/** The host's errors for a backend that ended or did not answer. They would not help users. */
const NO_BACKEND = /python (bridge|ipc)/i;
const NO_FILE_DIALOGS = /offers no file dialogs/;

/** The text of an error for users. `fallback` replaces an empty one. */
export function shownError(error: unknown, fallback = ''): string {
  const text = errorText(error);
  if (NO_BACKEND.test(text)) return noAnswer().message;
  return NO_FILE_DIALOGS.test(text) ? t('common.noFileDialogs') : text || fallback;
}
