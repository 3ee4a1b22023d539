import i18next from 'i18next';

/** With so many decimals, after the mark of the interface language: 1.5 or 1,5. Units beside it are Latin, so are its digits. */
export const withDecimals = (value: number, decimals: number): string =>
  value.toLocaleString(i18next.language || 'en', {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    useGrouping: false,
    numberingSystem: 'latn',
  });
