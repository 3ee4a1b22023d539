import i18next from 'i18next';

const COLONS: Readonly<Record<string, string>> = { fr: '\u00a0: ', zh: '：' };

/** "Label: value", with the colon as the language sets it. */
export const labelled = (label: string, value: string): string => `${label}${COLONS[i18next.language] ?? ': '}${value}`;
