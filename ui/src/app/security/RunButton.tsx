import { RefreshIcon, ShieldIcon } from '../kit/icons.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import type { SecurityCheckState } from './securityCheckState.ts';

interface SecurityRunButtonProps {
  checkState: SecurityCheckState;
  /** The labels before the first check, after it, and during a check. */
  labels: { first: string; again: string; running: string };
  className: string;
  onClick: () => void;
}

/** Starts a check. Highlighted before the first check, and invisible until it is known whether there was one. */
export function SecurityRunButton({ checkState, labels, className, onClick }: SecurityRunButtonProps) {
  const { report, progress, loaded } = checkState;
  const isKnown = loaded || report !== null || progress !== null;
  return (
    <TkButton
      className={className}
      style={isKnown ? undefined : { visibility: 'hidden' }}
      variant={report ? 'secondary' : 'primary'}
      icon={report ? RefreshIcon : ShieldIcon}
      busy={progress !== null}
      onClick={onClick}
    >
      {progress ? labels.running : report ? labels.again : labels.first}
    </TkButton>
  );
}
