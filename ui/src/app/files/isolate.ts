import { useTranslation } from 'react-i18next';

/** Isolates a name that is inserted into a right-to-left text, so that it does not change the order of the words. */
export function useIsolation(): (text: string) => string {
  const { i18n } = useTranslation();
  const isRightToLeft = i18n.dir() === 'rtl';
  return (text) => (isRightToLeft && text ? `\u2068${text}\u2069` : text);
}
