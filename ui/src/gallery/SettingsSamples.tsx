import { useState } from 'react';
import { DeleteIcon, HandIcon, LanguageIcon, LaunchIcon, NotificationsIcon } from '../app/kit/icons.ts';
import { UiColumns, UiPage, UiPageTitle, UiSectionLabel } from '../app/kit/page/Page.tsx';
import { SettingsKitPill, SettingsKitSwitch } from '../app/kit/settings/Controls.tsx';
import { SettingsKitBanner, SettingsKitFeedback, SettingsKitNote } from '../app/kit/settings/Messages.tsx';
import { SettingsKitExpandableRow, SettingsKitPanel, SettingsKitRowButton } from '../app/kit/settings/Rows.tsx';
import { line, nothing } from './basics.ts';
import type { Words } from './words.ts';

export function SettingsSamples({ words }: { words: Words }) {
  const [open, setOpen] = useState('language');
  const [on, setOn] = useState(true);
  const section = (key: string) => ({
    rowKey: key,
    expanded: open === key,
    onToggle: () => setOpen(open === key ? '' : key),
    title: words.name,
    subtitle: words.summary,
  });
  const leading = (
    <>
      <UiSectionLabel title={words.short} />
      <SettingsKitPanel>
        <SettingsKitExpandableRow {...section('language')} icon={LanguageIcon} meta={words.short}>
          <div style={line}>
            <span style={{ flex: 1 }}>{words.action}</span>
            <SettingsKitSwitch checked={on} onClick={() => setOn(!on)} label={words.name} />
          </div>
          <SettingsKitNote tone="amber">{words.summary}</SettingsKitNote>
        </SettingsKitExpandableRow>
        <SettingsKitExpandableRow
          {...section('start')}
          icon={LaunchIcon}
          locked
          lockedLabel={words.other}
          lockedHint={words.long}
        />
        <SettingsKitExpandableRow {...section('news')} icon={NotificationsIcon} badge={words.short}>
          {words.long}
        </SettingsKitExpandableRow>
        <SettingsKitExpandableRow {...section('remove')} icon={DeleteIcon} tint="red" showsDivider={false}>
          {words.long}
        </SettingsKitExpandableRow>
      </SettingsKitPanel>
      <SettingsKitPanel>
        <SettingsKitRowButton title={words.name} value={words.value} onClick={nothing} />
        <SettingsKitRowButton icon={HandIcon} title={words.name} external onClick={nothing} />
      </SettingsKitPanel>
    </>
  );
  const trailing = (
    <>
      <UiSectionLabel title={words.short} />
      <SettingsKitBanner text={words.long} onDismiss={nothing} />
      <SettingsKitBanner kind="success" text={words.summary} />
      <SettingsKitBanner kind="warning" text={words.summary} actionLabel={words.action} onAction={nothing} />
      <SettingsKitBanner kind="error" text={words.summary} onDismiss={nothing} />
      <div style={line}>
        <SettingsKitPill prominent>{words.action}</SettingsKitPill>
        <SettingsKitPill>{words.other}</SettingsKitPill>
        <SettingsKitPill prominent busy>
          {words.action}
        </SettingsKitPill>
        <SettingsKitPill busy>{words.action}</SettingsKitPill>
      </div>
      <div style={line}>
        <SettingsKitFeedback text={words.short} />
        <SettingsKitFeedback text={words.short} tone="error" />
        <SettingsKitFeedback text={words.short} busy />
      </div>
    </>
  );
  return (
    <UiPage>
      <UiPageTitle title={words.name} subtitle={words.summary} />
      <UiColumns leading={leading} trailing={trailing} />
    </UiPage>
  );
}
