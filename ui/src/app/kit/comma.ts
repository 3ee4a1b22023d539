import i18next from 'i18next';

const COMMAS: Record<string, string> = { ar: '، ', zh: '，' };

export const joinWithComma = (parts: readonly string[]): string => parts.join(COMMAS[i18next.language] ?? ', ');
