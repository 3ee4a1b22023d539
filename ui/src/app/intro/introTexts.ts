import type { TextKey } from '../i18n.ts';
import { GlobeIcon, HomeIcon, type IconComponent, SecurityIcon, SettingsIcon, ToolsIcon } from '../kit/icons.ts';
import type { NavPage } from '../routes.ts';

export const INTRO_PAGES = [
  { key: 'companion', emblem: null },
  { key: 'posture', emblem: 'shieldCheck' },
  { key: 'company', emblem: 'network' },
] as const;
export type IntroPageEntry = (typeof INTRO_PAGES)[number];

type HeadlineTexts = Record<'title' | 'accent' | 'text', TextKey>;

export function introPageTexts({ key }: IntroPageEntry, requiresAccount: boolean): HeadlineTexts {
  return {
    title: `intro.pages.${key}.title`,
    accent: `intro.pages.${key}.accent`,
    text: key === 'company' && requiresAccount ? 'intro.pages.company.textRequired' : `intro.pages.${key}.text`,
  };
}

/** The space between the two parts of a headline. Chinese has none. */
export const headlineSeparator = (language: string): string => (/^zh/i.test(language) ? '' : ' ');

export const PAGE_TIPS: Record<NavPage, { icon: IconComponent; title: TextKey; text: TextKey }> = {
  home: { icon: HomeIcon, title: 'intro.tips.home.title', text: 'intro.tips.home.text' },
  security: { icon: SecurityIcon, title: 'intro.tips.security.title', text: 'intro.tips.security.text' },
  network: { icon: GlobeIcon, title: 'intro.tips.network.title', text: 'intro.tips.network.text' },
  widgets: { icon: ToolsIcon, title: 'intro.tips.tools.title', text: 'intro.tips.tools.text' },
  settings: { icon: SettingsIcon, title: 'intro.tips.settings.title', text: 'intro.tips.settings.text' },
};

export const PRIVACY_DEVICE_POINTS = [
  'intro.privacy.onDevice.checks',
  'intro.privacy.onDevice.vault',
  'intro.privacy.onDevice.updates',
  'intro.privacy.onDevice.noTracking',
] as const;

export const PRIVACY_CORVANE_POINTS = [
  'intro.privacy.corvane.enrol',
  'intro.privacy.corvane.traffic',
  'intro.privacy.corvane.connected',
  'intro.privacy.corvane.findings',
] as const;

export const LEGAL_LINKS = [
  { link: 'PRIVACY_POLICY', label: 'accountGate.privacyPolicy' },
  { link: 'TERMS_AND_CONDITIONS', label: 'settings.items.terms-and-conditions.title' },
] as const;
