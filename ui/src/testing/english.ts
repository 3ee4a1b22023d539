import i18next from 'i18next';
import english from '../../locales/en.json';

/** The English texts for modules that ask for them outside of a page. */
export const speakEnglish = (): void =>
  void i18next.init({ lng: 'en', resources: { en: { translation: english } }, interpolation: { escapeValue: false } });
