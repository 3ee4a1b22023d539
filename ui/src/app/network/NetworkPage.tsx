import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AccountNotice } from '../accounts/AccountNotice.tsx';
import type { AccountRecord } from '../accounts/accounts.ts';
import { FilesIcon } from '../kit/icons.ts';
import { useWideLayout } from '../kit/media.ts';
import { NotificationCard } from '../notifications/NotificationCard.tsx';
import type { NotificationsRuntime } from '../notifications/notificationsRuntime.ts';
import { navigateTo, type PageKey, ROUTES } from '../routes.ts';
import { profileStem } from '../vpn/profileText.ts';
import type { NetworkRuntime } from '../vpn/runtimeRecord.ts';
import type { BootstrapSelection } from '../vpn/startupSelection.ts';
import { ConnectionDetailsView } from './ConnectionDetailsView.tsx';
import { ConnectQrModal } from './ConnectQrModal.tsx';
import { LiveLogsView } from './LiveLogsView.tsx';
import { NetworkMain } from './NetworkMain.tsx';
import { SpeedView } from './SpeedView.tsx';
import { useLiveLogs } from './useLiveLogs.ts';
import { useNotificationToast } from './useNotificationToast.ts';
import { NETWORK_CAROUSEL_VIEWS, NETWORK_SIDE_VIEWS, type NetworkView, NetworkViewArrows } from './ViewArrows.tsx';
import { WorldMap } from './WorldMap.tsx';
import './network.css';

export interface NetworkPageProps {
  startupData: { bootstrap: BootstrapSelection };
  selectedAccount: AccountRecord | null;
  onGatewaySelected: (account: AccountRecord, gateway: string) => void;
  networkRuntime: NetworkRuntime;
  /** Notifications that come in show here for a moment. */
  notificationsRuntime: NotificationsRuntime;
  authFailedNotificationPending: boolean;
  onConsumeAuthFailedNotification: () => void;
  onSelectPage: (page: PageKey) => void;
  onOpenAccounts: () => void;
  onShowQr: (account: AccountRecord) => void;
  /** "added", "removed" or empty. */
  accountNotice: string;
  onClearAccountNotice: () => void;
}

export function NetworkPage(props: NetworkPageProps) {
  const { networkRuntime: runtime, onSelectPage } = props;
  const { bootstrap } = props.startupData;
  const { t } = useTranslation();
  const isWide = useWideLayout();
  const [view, setView] = useState<NetworkView>('main');
  const isMainVisible = isWide || view === 'main';
  const sideView = view === 'main' ? 'speed' : view;
  const logs = useLiveLogs(bootstrap, view === 'logs');
  const [toast, hideToast] = useNotificationToast({
    notifications: props.notificationsRuntime,
    canShow: isMainVisible,
    authFailed: props.authFailedNotificationPending,
    onAuthFailedShown: props.onConsumeAuthFailedNotification,
  });

  // A code cannot be typed where its panel does not show.
  const { clearConnectAssist } = runtime;
  useEffect(() => {
    if (!isMainVisible) clearConnectAssist();
  }, [isMainVisible, clearConnectAssist]);

  const main = (
    <NetworkMain
      runtime={runtime}
      account={props.selectedAccount}
      hasProfile={bootstrap.selectedProfile !== null}
      onGatewaySelected={props.onGatewaySelected}
      onOpenAccounts={props.onOpenAccounts}
      onShowQr={props.onShowQr}
    />
  );
  const connected = runtime.statusTone === 'connected';
  const sideViews = {
    speed: () => <SpeedView live={runtime.live} connected={connected} />,
    settings: () => (
      <ConnectionDetailsView
        connected={connected}
        connectionData={runtime.connectionData}
        onRefresh={runtime.refreshConnectionData}
      />
    ),
    logs: () => (
      <LiveLogsView
        status={runtime.statusTone}
        profileLabel={networkProfileLabel(bootstrap)}
        hasContext={logs.hasContext}
        logs={logs.state}
      />
    ),
  };
  const openFiles = t('shell.network.openFiles');
  return (
    <div className="network-page">
      {isMainVisible && <WorldMap />}
      {isWide && <div className="network-page__pane">{main}</div>}
      <div className="network-page__pane network-page__pane--side">
        <div key={isWide ? sideView : view} className="network-page__view app-fade-in">
          {!isWide && view === 'main' ? main : sideViews[sideView]()}
        </div>
        <NetworkViewArrows
          views={isWide ? NETWORK_SIDE_VIEWS : NETWORK_CAROUSEL_VIEWS}
          current={isWide ? sideView : view}
          onGo={setView}
        />
      </div>
      <button
        type="button"
        className="network-files"
        aria-label={openFiles}
        title={openFiles}
        onClick={() => onSelectPage('files')}
      >
        <FilesIcon size={17} />
      </button>
      <div className="network-page__toasts">
        <AccountNotice notice={props.accountNotice} onDone={props.onClearAccountNotice} />
        {toast && (
          <NotificationCard
            notification={toast}
            variant="toast"
            onDelete={hideToast}
            onOpen={() => {
              hideToast();
              navigateTo(ROUTES.APP, 'notifications');
            }}
          />
        )}
      </div>
      {runtime.connectQrOpen && <ConnectQrModal runtime={runtime} />}
    </div>
  );
}

const networkProfileLabel = ({ selectedProfile: profile, selectedIdentity }: BootstrapSelection): string =>
  profile?.name || profile?.display_name || profileStem(selectedIdentity?.profile) || profileStem(profile?.user);
