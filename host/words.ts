/** What the host says on the desktop by itself: in English, until the main window's page has sent its own words. */
export interface Words {
  /** `{{name}}` in the text stands for the value of that name. */
  say(english: string, values?: Record<string, string>): string;
  /** Takes texts of another language by the English ones; what is no text is none. */
  adopt(translations: unknown): void;
}

/** Desktops show it wherever it stands. */
const SOFT_HYPHEN = '\u00ad';

export function createWords(): Words {
  let known = new Map<string, unknown>();
  return {
    say(english, values = {}) {
      const translated = known.get(english);
      const text = typeof translated === 'string' && translated ? translated : english;
      return text.replaceAll(SOFT_HYPHEN, '').replace(/\{\{(\w+)\}\}/g, (place, name: string) => values[name] ?? place);
    },
    adopt(translations) {
      known = new Map(Object.entries(Object(translations)));
    },
  };
}
