import { asRecord } from '../requests.ts';

export interface TransferProgress {
  /** Bytes. */
  current: number;
  total: number;
  /** Bytes a second. */
  speed: number | null;
  /** Seconds. */
  eta: number | null;
}

/** Null when the record tells no progress. */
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
