import { textOf } from './fields.ts';

/** Control characters for the direction of text, which could make one name look like another. */
const TURNS = /[\u202a-\u202e\u2066-\u2069]/g;

/** One line of at most 400 characters. */
export function sanitizeNotificationText(value: unknown): string {
  return textOf(value).replace(TURNS, '').replace(/\s+/g, ' ').trim().slice(0, 400);
}
