import { useEffect, useRef, useState } from 'react';
import { isSettingsSectionLocked } from '../accountGate.ts';
import {
  nextExpandedSection,
  peekSettingsSection,
  SETTINGS_SECTIONS,
  type SettingsSection,
  takeSettingsSection,
} from './settingsSections.ts';

/** Later, the page would move under the user's hands. */
const OPEN_ABOUT_WITHIN_MS = 2000;

/** The open section: the one that was asked for, the one that the user pressed, or the news of an update. */
export function useExpandedSection(
  accountGateActive: boolean,
  updateVersion: string,
): [SettingsSection | '', (section: SettingsSection) => void] {
  const [expanded, setExpanded] = useState(peekSettingsSection);
  const [shownAt] = useState(() => Date.now());
  const isChosen = useRef(expanded !== '');

  useEffect(() => void takeSettingsSection(), []);
  if (expanded && isSettingsSectionLocked(accountGateActive, expanded)) setExpanded('');

  const hasUpdate = updateVersion !== '';
  useEffect(() => {
    const isInTime = Date.now() - shownAt <= OPEN_ABOUT_WITHIN_MS;
    if (hasUpdate && isInTime && !isChosen.current) setExpanded(SETTINGS_SECTIONS.ABOUT);
  }, [hasUpdate, shownAt]);

  const press = (section: SettingsSection) => {
    isChosen.current = true;
    setExpanded(nextExpandedSection(section, section !== expanded, expanded));
  };
  return [expanded, press];
}
