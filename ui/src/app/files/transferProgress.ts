/** The progress of a transfer, and how it is shown. */
import type { TFunction } from 'i18next';
import { formatBytes } from '../kit/bytes.ts';
import { formatClockDuration } from '../kit/dates.ts';
import { asRecord } from '../requests.ts';

export interface TransferProgress {
  /** In bytes, like `total`. */
  current: number;
  total: number;
  /** In bytes per second. */
  speed: number | null;
  /** The remaining time in seconds. */
  eta: number | null;
}

/** Null if the record contains no valid progress. */
export function readTransferProgress(record: unknown): TransferProgress | null {
  const fields = asRecord(record) ?? {};
  const current = Number(fields.current);
  const total = Number(fields.total);
  if (!Number.isFinite(current) || !Number.isFinite(total) || total <= 0) return null;
  const measure = (value: unknown) => {
    const number = Number(value ?? Number.NaN);
    return Number.isFinite(number) && number >= 0 ? number : null;
  };
  return { current: Math.max(0, current), total, speed: measure(fields.speed), eta: measure(fields.eta) };
}

/** Null if the size is unknown. */
export const progressAtStart = (total: number): TransferProgress | null =>
  total > 0 ? { current: 0, total, speed: null, eta: null } : null;

/** Null if the progress is unknown. */
export const transferPercent = (progress: TransferProgress | null): number | null =>
  progress && Math.min(100, Math.round((progress.current / progress.total) * 100));

const formatBytesPerSecond = (speed: number | null): string =>
  speed === null ? '' : `${formatBytes(Math.round(speed))}/s`;

export const formatEtaClock = (eta: number): string => formatClockDuration(Math.round(eta));

/** For example "5.0 MB of 10.0 MB · 1.2 MB/s · 0:04 left"; empty if the progress is unknown. */
export function formatTransferProgress(
  progress: TransferProgress | null,
  t: TFunction,
  isolate: (text: string) => string,
): string {
  if (!progress) return '';
  const { current, total, speed, eta } = progress;
  return [
    t('files.progress.of', {
      current: isolate(formatBytes(Math.min(current, total))),
      total: isolate(formatBytes(total)),
    }),
    isolate(formatBytesPerSecond(speed)),
    eta !== null && current < total && t('files.progress.left', { eta: formatEtaClock(eta) }),
  ]
    .filter(Boolean)
    .join(' · ');
}
