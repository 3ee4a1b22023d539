import { withoutTurns } from '../contract/index.ts';
import { textOf } from './fields.ts';

/** One line of at most 400 characters. */
export function sanitizeNotificationText(value: unknown): string {
  return withoutTurns(textOf(value)).replace(/\s+/g, ' ').trim().slice(0, 400);
}
