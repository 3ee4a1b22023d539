/** Reads the lines of the tunnel's log. */
import type { TunnelRequest } from '../../../../contract/endpoints/profiles.ts';
import type { BootstrapSelection } from '../vpn/startupSelection.ts';

export const LIVE_LOG_LINE_LIMIT = 200;

export interface LiveLogLine {
  /** Stays the same when older lines are removed. */
  id: number;
  text: string;
  /** When the line arrived, in the time of `Clock.elapsed`. */
  at: number;
}

/** The profile whose log is read, or null if its data is incomplete. */
export function buildLiveLogContext({
  selectedProfile: profile,
  selectedIdentity: identity,
}: Pick<BootstrapSelection, 'selectedProfile' | 'selectedIdentity'>): TunnelRequest | null {
  const context = {
    email: (profile?.email || identity?.email || '').trim(),
    companyid: (profile?.companyid || identity?.companyid || '').trim(),
    licenseid: (profile?.licenseid || identity?.licenseid || '').trim(),
    commonname: (profile?.commonname || identity?.commonname || '').trim(),
    user: (profile?.user || profile?.profile || identity?.profile || '').trim(),
  };
  return Object.values(context).every(Boolean) ? context : null;
}

export const liveLogContextKey = (context: TunnelRequest | null): string =>
  context ? [context.email, context.companyid, context.licenseid, context.commonname, context.user].join('|') : '';

/** Adopts the incoming lines. Known lines keep their IDs, and without new ones the same list is returned. */
export function mergeLogLines(
  lines: readonly LiveLogLine[],
  incoming: readonly unknown[],
  now: number,
): readonly LiveLogLine[] {
  const texts = incoming.slice(-LIVE_LOG_LINE_LIMIT).map(String);
  const isOverlap = (count: number) =>
    lines.slice(lines.length - count).every((line, position) => line.text === texts[position]);
  let overlap = Math.min(lines.length, texts.length);
  while (!isOverlap(overlap)) overlap -= 1;
  if (overlap === lines.length && overlap === texts.length) return lines;

  const firstId = (lines.at(-1)?.id ?? 0) + 1;
  const fresh = texts.slice(overlap).map((text, position) => ({ id: firstId + position, text, at: now }));
  return [...lines.slice(lines.length - overlap), ...fresh];
}

type LogTone = 'error' | 'warn' | 'success' | 'system' | 'neutral';

/** The first match counts. */
const TONE_WORDS: [LogTone, string[]][] = [
  ['error', ['auth_failed', 'auth-failure', 'fatal', 'error']],
  ['warn', ['warning', 'warn', 'restart pause', 'reconnecting']],
  ['success', ['initialization sequence completed', 'connected successfully']],
  ['system', ['management:', 'tcp', 'udp', 'control channel']],
];

export function classifyLogLine(line: string): LogTone {
  const lower = line.toLowerCase();
  return TONE_WORDS.find(([, words]) => words.some((word) => lower.includes(word)))?.[0] ?? 'neutral';
}

const STAMPED = /^(\d{4}-\d{1,2}-\d{1,2})\s*(\d{2}:\d{2}:\d{2})\s+(.*)$/s;

export function parseLogLine(line: string): { date: string; time: string; message: string } {
  const text = line.trim();
  const [, date = '', time = '', message = ''] = STAMPED.exec(text) ?? [];
  return { date, time, message: message || text };
}
