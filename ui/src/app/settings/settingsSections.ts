/** The sections of the settings page, and the one that another page has requested. */
export const SETTINGS_SECTIONS = {
  LANGUAGE: 'language',
  STARTUP: 'startup-auto-connect',
  NOTIFICATIONS: 'notifications',
  CONNECTION: 'network-connection',
  PRIVACY: 'device-privacy-security',
  ADVANCED: 'advance-settings',
  ABOUT: 'app-information',
  UNINSTALL: 'uninstall',
} as const;
export type SettingsSection = (typeof SETTINGS_SECTIONS)[keyof typeof SETTINGS_SECTIONS];

const isSettingsSection = (id: string): id is SettingsSection => Object.values<string>(SETTINGS_SECTIONS).includes(id);

let requested: SettingsSection | '' = '';

/** The settings page opens this section when it is next shown. An unknown id cancels the request. */
export function requestSettingsSection(id: string): void {
  requested = isSettingsSection(id) ? id : '';
}
export const peekSettingsSection = (): SettingsSection | '' => requested;
export function takeSettingsSection(): SettingsSection | '' {
  const section = requested;
  requested = '';
  return section;
}

/** At most one section is open at a time. */
export const nextExpandedSection = (
  section: SettingsSection,
  opening: boolean,
  current: SettingsSection | '',
): SettingsSection | '' => {
  if (opening) return section;
  return section === current ? '' : current;
};

const SCROLLED_TO_TOP: readonly string[] = [
  SETTINGS_SECTIONS.NOTIFICATIONS,
  SETTINGS_SECTIONS.ABOUT,
  SETTINGS_SECTIONS.LANGUAGE,
];
export type ScrollMode = 'top' | 'inView';
export const settingsScrollMode = (id: string): ScrollMode => (SCROLLED_TO_TOP.includes(id) ? 'top' : 'inView');
