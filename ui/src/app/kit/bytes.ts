import { byteUnit, formatDecimals } from '../numbers.ts';
import { plainText } from '../plainText.ts';

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'];

/** Formats a number of bytes, for example as "1.5 MB". Returns any other text unchanged. */
export function formatBytes(value: number | string | null | undefined): string {
  const text = plainText(value);
  const digits = text.replaceAll(',', '');
  let size = Number(digits);
  if (!/^\d+(\.\d+)?$/.test(digits) || !Number.isFinite(size)) return text;

  let unit = 0;
  while (size >= 1024 && unit < UNITS.length - 1) {
    size /= 1024;
    unit += 1;
  }
  const shown = unit === 0 ? Math.round(size) : formatDecimals(size, size < 100 ? 1 : 0);
  return `${shown} ${byteUnit(UNITS[unit] ?? '')}`;
}
