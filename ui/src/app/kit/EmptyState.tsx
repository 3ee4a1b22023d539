import type { IconComponent } from './icons.ts';
import { UiDisc } from './page/Marks.tsx';
import './emptyState.css';

interface EmptyStateProps {
  Icon: IconComponent;
  tone?: string;
  title: string;
  copy?: string;
}

/** Shown by a view that has no content yet. */
export const EmptyState = ({ Icon, tone = 'soft', title, copy }: EmptyStateProps) => (
  <div className="network-empty">
    <UiDisc Icon={Icon} tone={tone} size={44} glows={false} />
    <p className="network-empty__title">{title}</p>
    {copy && <p className="network-empty__copy">{copy}</p>}
  </div>
);
