import { useTranslation } from 'react-i18next';
import { shownName } from '../../../../contract/index.ts';

/** Prepares a name for a sentence: in a right-to-left text, it must not change the order of the words around it. */
export function useIsolation(): (text: string) => string {
  const { i18n } = useTranslation();
  const isRightToLeft = i18n.dir() === 'rtl';
  return (text) => {
    const name = shownName(text);
    return isRightToLeft && name ? `\u2068${name}\u2069` : name;
  };
}
