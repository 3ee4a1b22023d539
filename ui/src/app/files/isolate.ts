import { useTranslation } from 'react-i18next';

/** For names within a text: written from right to left, they would otherwise mix with the words around them. */
export function useIsolation(): (text: string) => string {
  const { i18n } = useTranslation();
  const isRightToLeft = i18n.dir() === 'rtl';
  return (text) => (isRightToLeft && text ? `\u2068${text}\u2069` : text);
}
