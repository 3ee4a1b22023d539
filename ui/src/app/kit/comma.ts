import i18next from 'i18next';

/** Arabic has a comma of its own. */
export const joinWithComma = (parts: readonly string[]): string => parts.join(i18next.language === 'ar' ? '، ' : ', ');
