import { useTranslation } from 'react-i18next';
import { BrandWordmark } from '../art/BrandWordmark.tsx';
import {
  AccountsIcon,
  CloseIcon,
  CollapseIcon,
  ExpandIcon,
  type IconComponent,
  NotificationsIcon,
} from '../kit/icons.ts';
import type { PageKey } from '../routes.ts';
import { requestMainWindowClose, useMainWindowExpanded } from './mainWindow.ts';

/** A file transfer in progress. */
export type QkdActivity = 'sending' | 'receiving' | 'idle';

interface AppTopBarProps {
  activePage: PageKey;
  /** Where the notifications button leads back to. */
  lastNavigationPage: PageKey;
  hasUnreadNotifications?: boolean;
  navigationLocked?: boolean;
  onSelectPage: (page: PageKey) => void;
  onOpenAccounts: () => void;
  qkdActivity?: QkdActivity;
}

export function AppTopBar(props: AppTopBarProps) {
  const { activePage, lastNavigationPage, onSelectPage, onOpenAccounts } = props;
  const { hasUnreadNotifications = false, navigationLocked = false, qkdActivity = 'idle' } = props;
  const { t } = useTranslation();
  return (
    <header className="app-topbar" data-window-drag>
      <BrandWordmark className="app-topbar__wordmark" />
      <div className="app-topbar__group">
        <TopBarDisc
          icon={NotificationsIcon}
          label={t('common.notifications')}
          badge={hasUnreadNotifications}
          disabled={navigationLocked}
          onClick={() => onSelectPage(activePage === 'notifications' ? lastNavigationPage : 'notifications')}
        />
        <TopBarDisc icon={AccountsIcon} label={t('accounts.topBarButton')} onClick={onOpenAccounts} />
      </div>
      <WindowControls />
      {qkdActivity !== 'idle' && (
        <span className={`app-topbar__loader app-topbar__loader--${qkdActivity}`} aria-hidden="true" />
      )}
    </header>
  );
}

/** Of a frameless window: they stand in every bar that lies at its top. */
export function WindowControls() {
  const { t } = useTranslation();
  const [expanded, toggleExpanded] = useMainWindowExpanded();
  return (
    <div className="app-topbar__group">
      <TopBarDisc
        icon={expanded ? CollapseIcon : ExpandIcon}
        label={expanded ? t('shell.topBar.collapse') : t('shell.topBar.expand')}
        onClick={toggleExpanded}
      />
      <TopBarDisc icon={CloseIcon} label={t('common.close')} onClick={requestMainWindowClose} />
    </div>
  );
}

interface TopBarDiscProps {
  icon: IconComponent;
  label: string;
  onClick: () => void;
  badge?: boolean;
  disabled?: boolean;
}

export const TopBarDisc = ({ icon: Icon, label, onClick, badge = false, disabled = false }: TopBarDiscProps) => (
  <button
    type="button"
    className="app-topbar__disc"
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={onClick}
  >
    <Icon size={14} />
    {badge && <span className="app-topbar__dot" />}
  </button>
);
