import { t } from 'i18next';
import { noAnswer } from './patience.ts';
import { errorText } from './requests.ts';

/** How the host names a backend that ended, was replaced or never answered. That helps its makers only. */
const NO_BACKEND = /python (bridge|ipc)/i;
/** How it says that no file can be chosen. */
const NO_FILE_DIALOGS = /offers no file dialogs/;

/** What a user reads of a failure. `fallback` stands for one that says nothing. */
export function shownError(error: unknown, fallback = ''): string {
  const text = errorText(error);
  if (NO_BACKEND.test(text)) return noAnswer().message;
  return NO_FILE_DIALOGS.test(text) ? t('common.noFileDialogs') : text || fallback;
}
