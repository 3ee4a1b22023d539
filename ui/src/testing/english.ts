import i18next from 'i18next';
import english from '../../locales/en.json';

/** Loads the English texts, for tests without a page. */
export const speakEnglish = (): void =>
  void i18next.init({ lng: 'en', resources: { en: { translation: english } }, interpolation: { escapeValue: false } });
