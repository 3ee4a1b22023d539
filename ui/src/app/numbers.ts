/** Formats numbers for the user's language. */
import i18next, { t } from 'i18next';

/** Always uses Latin digits, because the units are Latin too. */
export const formatDecimals = (value: number, decimals: number): string =>
  value.toLocaleString(i18next.language ?? 'en', {
    numberingSystem: 'latn',
    useGrouping: false,
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });

export const formatPercent = (percent: number): string => t('common.percent', { percent });

/** In French, bytes are called octets, so KB becomes Ko. */
export const byteUnit = (unit: string): string => (i18next.language === 'fr' ? unit.replace('B', 'o') : unit);
