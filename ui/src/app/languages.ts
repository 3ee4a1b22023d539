export interface SupportedLanguage {
  /** The name of its catalogue in `ui/locales/`. */
  code: string;
  englishName: string;
  nativeName: string;
}

/** All languages, in the order of the language menu. */
export const SUPPORTED_LANGUAGES: readonly SupportedLanguage[] = [
  { code: 'en', englishName: 'English', nativeName: 'English' },
  { code: 'zh', englishName: 'Mandarin Chinese', nativeName: '中文' },
  { code: 'hi', englishName: 'Hindi', nativeName: 'हिन्दी' },
  { code: 'es', englishName: 'Spanish', nativeName: 'Español' },
  { code: 'fr', englishName: 'French', nativeName: 'Français' },
  { code: 'de', englishName: 'German', nativeName: 'Deutsch' },
  { code: 'ar', englishName: 'Arabic', nativeName: 'العربية' },
  { code: 'bn', englishName: 'Bengali', nativeName: 'বাংলা' },
  { code: 'pt', englishName: 'Portuguese', nativeName: 'Português' },
];

export const RTL_LANGUAGES: ReadonlySet<string> = new Set(['ar']);

/** Provides the texts that are missing in other languages. */
export const FALLBACK_LANGUAGE = 'en';
