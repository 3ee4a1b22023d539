import { useEffect, useRef, useState } from 'react';
import { isSettingsSectionLocked } from '../accountGate.ts';
import {
  nextExpandedSection,
  peekSettingsSection,
  SETTINGS_SECTIONS,
  type SettingsSection,
  takeSettingsSection,
} from './settingsSections.ts';

/** If it opened later, the page would move while the user is reading or clicking. */
const OPEN_ABOUT_WITHIN_MS = 2000;

/** The open section: the requested one, the one that the user opened, or the one that offers an update. */
export function useExpandedSection(
  accountGateActive: boolean,
  updateVersion: string,
): [SettingsSection | '', (section: SettingsSection) => void] {
  const [expanded, setExpanded] = useState(peekSettingsSection);
  const [shownAt] = useState(() => performance.now());
  const isChosen = useRef(expanded !== '');

  useEffect(() => void takeSettingsSection(), []);
  if (expanded && isSettingsSectionLocked(accountGateActive, expanded)) setExpanded('');

  const hasUpdate = updateVersion !== '';
  useEffect(() => {
    const isInTime = performance.now() - shownAt <= OPEN_ABOUT_WITHIN_MS;
    if (hasUpdate && isInTime && !isChosen.current) setExpanded(SETTINGS_SECTIONS.ABOUT);
  }, [hasUpdate, shownAt]);

  const press = (section: SettingsSection) => {
    isChosen.current = true;
    setExpanded(nextExpandedSection(section, section !== expanded, expanded));
  };
  return [expanded, press];
}
