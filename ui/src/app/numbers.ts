/** Figures as the user's language writes them. */
import i18next, { t } from 'i18next';

/** With exactly so many decimals. The digits stay Latin beside the units, which are. */
export const formatDecimals = (value: number, decimals: number): string =>
  value.toLocaleString(i18next.language ?? 'en', {
    numberingSystem: 'latn',
    useGrouping: false,
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
  });

export const formatPercent = (percent: number): string => t('common.percent', { percent });

/** Bytes are octets in French: KB is Ko there. */
export const byteUnit = (unit: string): string => (i18next.language === 'fr' ? unit.replace('B', 'o') : unit);
