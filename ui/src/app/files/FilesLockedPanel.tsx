import { EmptyState } from '../kit/EmptyState.tsx';
import type { IconComponent } from '../kit/icons.ts';
import { UiCard } from '../kit/page/Card.tsx';
import { classNames } from '../kit/tones.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { TkNotice } from '../kit/tool/Messages.tsx';

interface FilesLockedPanelProps {
  className?: string;
  Icon: IconComponent;
  title: string;
  body: string;
  /** An error that the user should know about. */
  issue?: string;
  action: string;
  busy?: boolean;
  onAction: () => void;
}

/** Shown while no files can be sent, with a button to change that. */
export function FilesLockedPanel(props: FilesLockedPanelProps) {
  const { className, Icon, title, body, issue, action, busy, onAction } = props;
  return (
    <UiCard className={classNames('files-page__locked', className)}>
      <EmptyState Icon={Icon} tone="cyan" title={title} copy={body} />
      <TkNotice>{issue}</TkNotice>
      <TkButton variant="primary" className="files-page__locked-action" busy={busy} onClick={onAction}>
        {action}
      </TkButton>
    </UiCard>
  );
}
