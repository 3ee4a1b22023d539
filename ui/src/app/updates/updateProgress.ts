/** Reads the backend's progress events, and describes them to the user. */
import { t } from 'i18next';
import type { UpdateDownloadEvent } from '../../../../contract/index.ts';
import { formatDecimals } from '../numbers.ts';
import { plainText } from '../plainText.ts';

/** After this time without progress, the backend may have ended, so the update's dialog can be closed. */
export const UPDATE_SILENCE_MS = 10_000;

export interface UpdateStep {
  type: string;
  /** 0 to 100; null if the event has none. */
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

/** `speed` is in megabytes per second. */
export function updateSpeedText(speed?: unknown): string {
  const number = readNumber(speed);
  if (number === null || number < 0) return t('settings.appInfo.speedUnknown');
  return t('settings.appInfo.speedValue', { speed: formatDecimals(number, 2) });
}

export const mentions = (message: string, ...words: string[]): boolean =>
  words.some((word) => message.toLowerCase().includes(word));

/** The status that is shown for a message of the backend. */
export function updateStatusLabel(message: string): string {
  if (mentions(message, 'download')) return t('settings.appInfo.statusDownloading');
  if (mentions(message, 'extract', 'install')) return t('settings.appInfo.statusInstalling');
  if (mentions(message, 'restart')) return t('settings.appInfo.statusRestarting');
  if (mentions(message, 'start', 'prepare')) return t('settings.appInfo.statusDownloading');
  return t('settings.appInfo.statusInstalling');
}
