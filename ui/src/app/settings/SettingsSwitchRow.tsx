import { SettingsKitSwitch } from '../kit/settings/Controls.tsx';
import { SettingsKitFeedback } from '../kit/settings/Messages.tsx';
import { classNames } from '../kit/tones.ts';
import type { InlineFeedback } from './inlineFeedback.ts';

interface SettingsSwitchRowProps {
  label: string;
  checked: boolean;
  disabled?: boolean;
  /** The backend has not answered yet. */
  pending?: boolean;
  feedback: InlineFeedback | null;
  onToggle: () => void;
}

export function SettingsSwitchRow(props: SettingsSwitchRowProps) {
  const { label, checked, disabled = false, pending = false, feedback, onToggle } = props;
  return (
    <div className={classNames('ox-switch-row', disabled && 'ox-switch-row--disabled')}>
      <span className="ox-switch-row__label">{label}</span>
      {feedback && <SettingsKitFeedback {...feedback} />}
      <SettingsKitSwitch label={label} checked={checked} disabled={disabled} busy={pending} onClick={onToggle} />
    </div>
  );
}
