import { FileIcon, LockIcon, SecurityIcon, WifiIcon } from '../app/kit/icons.ts';
import { UiCard, UiDivider, UiStatTile } from '../app/kit/page/Card.tsx';
import { UiCloseButton, UiSwitch, UiTextLink } from '../app/kit/page/Controls.tsx';
import { UiChip, UiDisc, UiSpinner } from '../app/kit/page/Marks.tsx';
import { UiColumns, UiPage, UiPageTitle, UiSectionLabel } from '../app/kit/page/Page.tsx';
import { TONES, tintedToneClass } from '../app/kit/tones.ts';
import { TkButton } from '../app/kit/tool/Buttons.tsx';
import { line, nothing } from './basics.ts';
import type { Words } from './words.ts';

export function PageSamples({ words }: { words: Words }) {
  const leading = (
    <>
      <UiCard>
        <div style={line}>
          <UiDisc icon={WifiIcon} size={46} />
          <div style={{ flex: 1, minWidth: 0 }}>
            <strong>{words.name}</strong>
            <p className={tintedToneClass('muted')}>{words.summary}</p>
          </div>
          <UiChip tone="cyan">{words.short}</UiChip>
        </div>
        <div style={{ ...line, flexWrap: 'nowrap', gap: 8, marginBlockStart: 14 }}>
          <UiStatTile title={words.options[0] ?? ''} value="12/15" />
          <UiStatTile title={words.options[1] ?? ''} value={3} />
          <UiStatTile title={words.options[2] ?? ''} value="14:05" />
        </div>
      </UiCard>
      <UiSectionLabel title={words.name} actionTitle={words.other} onAction={nothing} />
      <UiCard padding={0}>
        {[SecurityIcon, LockIcon, FileIcon].map((Icon, index) => (
          <div key={Icon.displayName}>
            {index > 0 && <UiDivider inset={56} />}
            <div style={{ ...line, flexWrap: 'nowrap', gap: 12, padding: '8px 14px' }}>
              <UiDisc icon={Icon} size={30} tone={TONES[index * 2]} />
              <span style={{ flex: 1 }}>{words.name}</span>
              <UiSwitch on={index === 0} />
            </div>
          </div>
        ))}
      </UiCard>
    </>
  );
  const trailing = (
    <>
      <UiCard>
        <div style={line}>
          {TONES.map((tone) => (
            <UiDisc key={tone} icon={SecurityIcon} tone={tone} />
          ))}
        </div>
      </UiCard>
      <UiCard>
        <div style={line}>
          <UiChip>neutral</UiChip>
          <UiChip icon={LockIcon}>{words.short}</UiChip>
          {TONES.map((tone) => (
            <UiChip key={tone} tone={tone}>
              {tone}
            </UiChip>
          ))}
        </div>
      </UiCard>
      <UiCard>
        <div style={line}>
          <UiSpinner />
          <UiSpinner size={24} width={3} tone="amber" />
          <UiTextLink onClick={nothing}>{words.action}</UiTextLink>
          <UiCloseButton label="Close" onClick={nothing} />
        </div>
      </UiCard>
    </>
  );
  return (
    <UiPage>
      <UiPageTitle
        title={words.name}
        subtitle={words.summary}
        onBack={nothing}
        action={<TkButton>{words.other}</TkButton>}
      />
      <UiColumns leading={leading} trailing={trailing} />
    </UiPage>
  );
}
