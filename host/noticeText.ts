import { shownName } from '../contract/index.ts';
import { textOf } from './fields.ts';

/** One line of at most 400 characters. */
export function sanitizeNotificationText(value: unknown): string {
  return shownName(textOf(value)).trim().slice(0, 400);
}
