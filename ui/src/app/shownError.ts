import { noAnswer } from './patience.ts';
import { errorText } from './requests.ts';

/** How the host names a backend that ended, was replaced or never answered. That helps its makers only. */
const NO_BACKEND = /python (bridge|ipc)/i;

/** What a user reads of a failure. `fallback` stands for one that says nothing. */
export function shownError(error: unknown, fallback = ''): string {
  const text = errorText(error);
  return NO_BACKEND.test(text) ? noAnswer().message : text || fallback;
}
