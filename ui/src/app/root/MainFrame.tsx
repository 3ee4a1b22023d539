/** The app behind the start-up screens. It stays mounted while one of them shows, and the runtimes with it. */

import { lazy } from 'react';
import { gatePage } from '../accountGate.ts';
import { useAppFeatures } from '../features.ts';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { navPageFor } from '../routes.ts';
import { requestSettingsSection } from '../settings/settingsSections.ts';
import { AppShell } from '../shell/AppShell.tsx';
import { BackendNotice } from '../shell/BackendNotice.tsx';
import { useStore } from '../store.ts';
import { useHostReports } from './hostReports.ts';
import { isGateActive, type Root } from './root.ts';
import { useRuntimes } from './runtimes.ts';

const TotpQrModal = lazy(async () => ({ default: (await import('../accounts/TotpQrModal.tsx')).TotpQrModal }));

export function MainFrame({ root, isOpen }: { root: Root; isOpen: boolean }) {
  const features = useAppFeatures();
  const accounts = useStore(root.accounts);
  const startupData = useStore(root.startup);
  const { page, lastNavPage } = useStore(root.navigation);
  const listOpen = useStore(root.listOpen);
  const notice = useStore(root.accountNotice);
  const qr = useStore(root.enrolmentQr);
  const profileWaitingActive = useStore(root.profileWaiting);
  const backendNotice = useStore(root.backendNotice);
  const authFailedNotificationPending = useStore(root.signIn.failurePending);

  const accountData = accounts.data;
  const accountGateActive = isGateActive(accounts, features);
  const activePage = gatePage(page, accountGateActive);
  const runtimes = useRuntimes(root, { activePage, startupData, accountData });
  const { networkRuntime } = runtimes;
  useHostReports(activePage, networkRuntime.statusTone, accounts);
  if (!isOpen) return null;

  const vpnUp =
    networkRuntime.statusTone === 'connected' ||
    ['CONNECTING', 'DISCONNECTING'].includes(networkRuntime.rawStatusLabel.trim().toUpperCase());
  return (
    <>
      <AppShell
        activePage={activePage}
        navActivePage={navPageFor(activePage, lastNavPage)}
        accountGateActive={accountGateActive}
        onSelectPage={root.selectPage}
        onRefresh={root.startup.restartStartup}
        onSoftRefresh={root.startup.refreshStartupData}
        profileWaitingActive={profileWaitingActive}
        onProfileWaitingStateChange={root.profileWaiting.setState}
        startupData={startupData}
        accountData={accountData}
        onGatewaySelected={root.accounts.setGateway}
        accountScreens={{
          accountData,
          listOpen,
          gated: accountGateActive,
          vpnUp,
          notice,
          onNotice: root.accountNotice.setState,
          onClearNotice: () => root.accountNotice.setState(''),
          onAccountSelected: (account) => root.accounts.switchTo(account, { disconnectFirst: vpnUp }),
          onAccountRegistered: root.accounts.adopt,
          onEnterApp: root.enterApp,
          onOpen: root.openAccounts,
          onClose: root.closeAccounts,
          onRefresh: root.accounts.reload,
          onShowQr: root.enrolmentQr.handleShowQr,
          onUninstall() {
            requestSettingsSection('uninstall');
            root.selectPage('settings');
          },
        }}
        {...runtimes}
        authFailedNotificationPending={authFailedNotificationPending}
        onConsumeAuthFailedNotification={() => root.signIn.failurePending.setState(false)}
        qkdActivity="idle"
        onOpenAccounts={root.openAccounts}
      />
      <LoadedPart when={qr.imageUrl !== ''}>
        <TotpQrModal {...qr} onClose={root.enrolmentQr.handleCloseQr} onDelete={root.enrolmentQr.handleDeleteQr} />
      </LoadedPart>
      <BackendNotice notice={backendNotice} onDone={() => root.backendNotice.setState(null)} />
    </>
  );
}
