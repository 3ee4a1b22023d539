import { RefreshIcon, ShieldIcon } from '../kit/icons.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import type { SecurityCheckState } from './securityCheckState.ts';

interface SecurityRunButtonProps {
  center: SecurityCheckState;
  /** What it says before the first check, after it, and during one. */
  words: { first: string; again: string; running: string };
  className: string;
  onClick: () => void;
}

/** Starts a check. Only before the first one does it ask to be pressed; until that is known, it keeps its place. */
export function SecurityRunButton({ center, words, className, onClick }: SecurityRunButtonProps) {
  const { report, progress, loaded } = center;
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
      {progress ? words.running : report ? words.again : words.first}
    </TkButton>
  );
}
