import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { startAt } from '../kit/dialog/focus.ts';
import { NotificationsIcon, SettingsIcon } from '../kit/icons.ts';
import { useWideLayout } from '../kit/media.ts';
import { UiCard, UiDivider, UiStatTile } from '../kit/page/Card.tsx';
import { UiTextLink } from '../kit/page/Controls.tsx';
import { UiDisc, UiSpinner } from '../kit/page/Marks.tsx';
import { UiColumns, UiPage, UiPageTitle, UiSectionLabel } from '../kit/page/Page.tsx';
import { SettingsKitBanner } from '../kit/settings/Messages.tsx';
import { SettingsKitPanel, SettingsKitRowButton } from '../kit/settings/Rows.tsx';
import { useMinuteClock } from '../kit/useMinuteClock.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { NotificationCard } from './NotificationCard.tsx';
import { countNotifications } from './notification.ts';
import { NOTIFICATIONS_PAGE_SIZE } from './notificationRequests.ts';
import { notificationRows } from './notificationRows.ts';

export default function NotificationsPage() {
  const { t } = useTranslation();
  const { selectPage, navActivePage } = useRoot();
  return (
    <UiPage className="ox-notifications">
      <UiPageTitle
        title={t('common.notifications')}
        subtitle={t('notifications.subtitle')}
        onBack={() => selectPage(navActivePage.getState())}
      />
      <UiColumns leading={<NotificationList />} trailing={<NotificationSummary />} />
    </UiPage>
  );
}

function NotificationList() {
  const { notifications } = useRoot();
  const { items, loading, error, loadMore } = useStore(notifications);
  const { t } = useTranslation();
  const now = useMinuteClock();
  const [openCard, setOpenCard] = useState('');
  /** The keys of those that the user has deleted. The backend still lists them for a moment. */
  const [deleted, setDeleted] = useState<readonly string[]>([]);
  const remove = async (key: string, id: number) => {
    // Screen readers then continue with the next one.
    startAt(document.activeElement?.closest('.ox-notifications__card > div')?.nextElementSibling);
    setDeleted((others) => [...others, key]);
    if (await notifications.deleteNotification(id)) return;
    setDeleted((all) => all.filter((other) => other !== key));
  };
  const rows = notificationRows(items, deleted, loadMore);
  const isEmpty = rows.length === 0;
  const isLoading = loading && items.length === 0;
  const canShowLess = items.length > NOTIFICATIONS_PAGE_SIZE;
  return (
    <>
      {error && <SettingsKitBanner kind="error" text={error} />}
      <UiSectionLabel
        title={t('notifications.recent')}
        actionTitle={isEmpty ? undefined : t('notifications.clearAll')}
        onAction={() => void notifications.deleteAllNotifications()}
      />
      {isLoading && (
        <p className="ox-notifications__loading" role="status">
          <UiSpinner />
          {t('common.loading')}
        </p>
      )}
      {isEmpty && !isLoading && !error && (
        <UiCard padding={0} radius={18} className="ox-notifications__empty">
          <UiDisc icon={NotificationsIcon} tone="soft" size={48} glows={false} />
          <p className="ox-notifications__empty-title" role="status">
            {t('notifications.emptyTitle')}
          </p>
          <p className="ox-notifications__empty-text">{t('notifications.emptyText')}</p>
        </UiCard>
      )}
      {!isEmpty && (
        <UiCard padding={0} className="ox-notifications__card">
          {rows.map(({ notification, key, isDeleted }, index) => {
            const expanded = key === openCard;
            return (
              <div key={key} style={{ visibility: isDeleted ? 'hidden' : undefined }}>
                {index > 0 && <UiDivider inset={56} />}
                <NotificationCard
                  notification={notification}
                  expanded={expanded}
                  now={now}
                  onOpen={() => setOpenCard(expanded ? '' : key)}
                  onDelete={(id) => void remove(key, id)}
                />
              </div>
            );
          })}
        </UiCard>
      )}
      {!isEmpty && (loadMore || canShowLess) && (
        <div className="ox-notifications__paging">
          {loadMore && (
            <UiTextLink onClick={notifications.loadMoreNotifications}>{t('notifications.loadMore')}</UiTextLink>
          )}
          {canShowLess && (
            <UiTextLink onClick={notifications.resetNotifications}>{t('notifications.showLess')}</UiTextLink>
          )}
        </div>
      )}
    </>
  );
}

function NotificationSummary() {
  const { notifications, openSettings } = useRoot();
  const items = useStore(notifications, (state) => state.items);
  const { t } = useTranslation();
  const isWide = useWideLayout();
  const { total, warnings, errors } = countNotifications(items);
  return (
    <>
      {isWide && (
        <>
          <UiSectionLabel title={t('notifications.summary')} />
          <div className="ox-notifications__tiles">
            <UiStatTile title={t('notifications.total')} value={total} />
            <UiStatTile title={t('notifications.warnings')} value={warnings} />
            <UiStatTile title={t('notifications.errors')} value={errors} />
          </div>
        </>
      )}
      <SettingsKitPanel className={isWide ? undefined : 'ox-notifications__settings--narrow'}>
        <SettingsKitRowButton
          icon={SettingsIcon}
          title={t('notifications.settingsTitle')}
          subtitle={t('notifications.settingsText')}
          onClick={() => openSettings('notifications')}
        />
      </SettingsKitPanel>
    </>
  );
}
