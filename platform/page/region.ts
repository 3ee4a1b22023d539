import type { Session } from '../devtools.ts';

/** The language of the region may be missing in the browser, which would then write November as "M11". */
const ELSEWHERE = 'en-150';

/** Makes a page write dates and numbers as the user's region does. By itself, the browser only follows its language. */
export async function writeAsInRegion(page: Session, env: NodeJS.ProcessEnv): Promise<void> {
  const locale = regionalLocale(env);
  if (!locale) return;
  page.tell('Emulation.setLocaleOverride', { locale });
  const expression = `Intl.DateTimeFormat.supportedLocalesOf('${locale}').length > 0`;
  const { result } = await page.send('Runtime.evaluate', { expression });
  if (result.value === false) page.tell('Emulation.setLocaleOverride', { locale: ELSEWHERE });
}

/** Null without a region, as in the locale "C". */
function regionalLocale({ LC_ALL, LC_TIME, LANG }: NodeJS.ProcessEnv): string | null {
  const [, language, country = ''] = /^([a-z]{2,3})(_[A-Z]{2})?(?![^.@])/.exec(LC_ALL || LC_TIME || LANG || '') ?? [];
  // The texts around them count in Latin digits and years of the Gregorian calendar, whatever the region.
  return language ? `${language}${country.replace('_', '-')}-u-ca-gregory-nu-latn` : null;
}
