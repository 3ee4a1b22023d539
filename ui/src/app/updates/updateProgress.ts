/** What an update that is under way says of itself, in the user's words. */
import { t } from 'i18next';
import type { UpdateDownloadEvent } from '../../../../contract/index.ts';
import { formatDecimals } from '../numbers.ts';
import { plainText } from '../plainText.ts';

/** An update that says nothing for so long may have ended with the backend: its dialog can be put away. */
export const UPDATE_SILENCE_MS = 10_000;

export interface UpdateStep {
  type: string;
  /** 0 to 100; null when the event names none. */
  percent: number | null;
  speedText: string;
  message: string;
}

/** Null for an event without a type. */
export function readUpdateEvent(event: UpdateDownloadEvent): UpdateStep | null {
  const type = String(event?.event_type ?? '').toLowerCase();
  if (!type) return null;
  const percent = readNumber(event.percent);
  return {
    type,
    percent: percent === null ? null : Math.min(100, Math.max(0, Math.round(percent))),
    speedText: updateSpeedText(event.speed),
    message: plainText(event.message),
  };
}

function readNumber(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}

/** Megabytes a second. */
export function updateSpeedText(speed?: unknown): string {
  const number = readNumber(speed);
  if (number === null || number < 0) return t('settings.appInfo.speedUnknown');
  return t('settings.appInfo.speedValue', { speed: formatDecimals(number, 2) });
}

export const mentions = (message: string, ...words: string[]): boolean =>
  words.some((word) => message.toLowerCase().includes(word));

/** The stage that a step of the backend belongs to. */
export function updateStatusLabel(message: string): string {
  if (mentions(message, 'download')) return t('settings.appInfo.statusDownloading');
  if (mentions(message, 'extract', 'install')) return t('settings.appInfo.statusInstalling');
  if (mentions(message, 'restart')) return t('settings.appInfo.statusRestarting');
  if (mentions(message, 'start', 'prepare')) return t('settings.appInfo.statusDownloading');
  return t('settings.appInfo.statusInstalling');
}
