/** Formats and parses the rates and times of the tunnel. */
import { byteUnit, formatDecimals } from '../numbers.ts';
import { plainText } from '../plainText.ts';

const MB = 1024 * 1024;
const GB = 1024 * MB;

export function formatRate(bytesPerSecond: number): string {
  const rate = Math.max(0, bytesPerSecond || 0);
  const inUnit = (size: number, unit: string) => `${formatDecimals(rate / size, 1)} ${byteUnit(unit)}/s`;
  if (rate < MB) return inUnit(1024, 'KB');
  return rate < GB ? inUnit(MB, 'MB') : inUnit(GB, 'GB');
}

const wholeTime = (seconds: number) => ({
  hours: Math.floor(seconds / 3600),
  minutes: Math.floor((seconds % 3600) / 60),
  seconds: seconds % 60,
});

/** Uses at most two units, as in 1h2m, 1m5s or 40s. */
export function formatElapsedShort(milliseconds: number): string {
  const { hours, minutes, seconds } = wholeTime(Math.max(0, Math.round(milliseconds / 1000)));
  if (hours > 0) return minutes > 0 ? `${hours}h${minutes}m` : `${hours}h`;
  if (minutes > 0) return seconds > 0 ? `${minutes}m${seconds}s` : `${minutes}m`;
  return `${seconds}s`;
}

export function formatSessionClock(seconds: number): string {
  const time = wholeTime(Math.max(0, Math.floor(seconds)) || 0);
  return [time.hours, time.minutes, time.seconds].map((part) => String(part).padStart(2, '0')).join(':');
}

/** The seconds of "0d 1h 2m 3s", D:H:M:S or H:M:S, or 0 for other texts. */
export function parseSessionDuration(value: unknown): number {
  const text = plainText(value);
  const inWords = /(\d+)d\s+(\d+)h\s+(\d+)m\s+(\d+)s/i.exec(text)?.slice(1);
  const parts = (inWords ?? text.split(':')).map(Number);
  if (parts.length < 3 || parts.length > 4 || !parts.every(Number.isFinite)) return 0;
  const [seconds = 0, minutes = 0, hours = 0, days = 0] = parts.reverse();
  return ((days * 24 + hours) * 60 + minutes) * 60 + seconds;
}

export function toFiniteNumber(value: unknown, fallback: number): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : fallback;
}
