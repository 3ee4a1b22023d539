import { useTranslation } from 'react-i18next';
import { BrandWordmark } from '../art/BrandWordmark.tsx';
import { AccountsIcon, NotificationsIcon } from '../kit/icons.ts';
import { TopBarDisc, WindowControls } from '../kit/WindowControls.tsx';
import type { PageKey } from '../routes.ts';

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
