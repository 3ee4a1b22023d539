import type { ReactNode } from 'react';
import { comeIntoView } from '../../kit/comeIntoView.ts';
import {
  type IconComponent,
  InfoIcon,
  SecurityIcon,
  ShieldAlertIcon,
  WaitingIcon,
  WarningIcon,
} from '../../kit/icons.ts';
import './findings.css';

/** `pending` means that checks are still running. */
export type VerdictTone = 'danger' | 'warning' | 'notice' | 'reassuring' | 'pending';

export const VERDICT_ICONS: Record<VerdictTone, IconComponent> = {
  danger: ShieldAlertIcon,
  warning: WarningIcon,
  notice: InfoIcon,
  reassuring: SecurityIcon,
  pending: WaitingIcon,
};

interface LinkVerdictBannerProps {
  tone: VerdictTone;
  title: ReactNode;
  message: ReactNode;
}

/** The overall result of a check. */
export function LinkVerdictBanner({ tone, title, message }: LinkVerdictBannerProps) {
  const Icon = VERDICT_ICONS[tone];
  return (
    <div ref={comeIntoView} className={`links-verdict links-verdict--${tone}`} role="status">
      <Icon className="links-verdict__icon" />
      <span className="links-verdict__copy">
        <strong>{title}</strong>
        <span>{message}</span>
      </span>
    </div>
  );
}
