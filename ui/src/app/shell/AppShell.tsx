import { Suspense, useDeferredValue, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isPageLocked } from '../accountGate.ts';
import { IntroOverlays } from '../intro/IntroOverlays.tsx';
import { OVERLAY_ROOT_ID } from '../kit/dialog/overlays.ts';
import { toastStore } from '../kit/toast.ts';
import { classNames } from '../kit/tones.ts';
import { ToastLayer } from '../kit/tool/ToastLayer.tsx';
import { NAV_ITEMS, NETWORK_PAGE, type PageKey } from '../routes.ts';
import { securityCheckStore } from '../security/securityCheckStore.ts';
import { useTrayBridge } from '../tray/useTrayBridge.ts';
import { isSelectionComplete } from './connectAction.ts';
import { Failsafe, PageFailed } from './Failsafe.tsx';
import { AppNavBar, type NavBarItem } from './NavBar.tsx';
import { PAGES } from './pages.tsx';
import type { AppShellProps } from './shellProps.ts';
import { useDigitShortcuts } from './shortcuts.ts';
import { AppTopBar } from './TopBar.tsx';
import { useHandOffs } from './useHandOffs.ts';

/** These pages reach the window's edges; the others keep their distance. */
const EDGE_TO_EDGE_PAGES: readonly string[] = ['home', 'security', 'settings', 'notifications', 'widgets', 'files'];

/** The frame of the main window: the bars, the page between them, and what may lie above. */
export function AppShell(props: AppShellProps) {
  const { activePage, navActivePage, accountGateActive, profileWaitingActive, onSelectPage, networkRuntime } = props;
  const { t } = useTranslation();
  const [requestedToolId, setRequestedToolId] = useState('');

  const items = NAV_ITEMS.map(({ key, labelKey }) => ({
    key,
    label: t(labelKey),
    disabled: profileWaitingActive,
    locked: isPageLocked(accountGateActive, key),
    lockedHint: t('accounts.gate.locked'),
  }));
  const selectPage = (page: PageKey) => {
    if (isPageLocked(accountGateActive, page)) toastStore.show(t('accounts.gate.locked'), { tone: 'info' });
    onSelectPage(page);
  };
  const selectItem = ({ key }: NavBarItem) => selectPage(key);

  const openTool = (toolId: string) => {
    if (!accountGateActive) setRequestedToolId(toolId);
    onSelectPage(accountGateActive ? NETWORK_PAGE : 'widgets');
  };

  const canConnect = isSelectionComplete(props.startupData.bootstrap);
  const connectVpn = () => {
    // The network page is where a code is typed in, and where a profile is chosen.
    if (!canConnect || networkRuntime.hasMfa) onSelectPage(NETWORK_PAGE);
    if (canConnect) void networkRuntime.toggleConnection();
  };

  useDigitShortcuts(items, selectItem);
  useHandOffs(openTool);
  useTrayBridge({ ...props, connectVpn, openTool, needsWindowToConnect: !canConnect || networkRuntime.hasMfa });
  useEffect(() => void securityCheckStore.start(), []);

  // The bars answer at once; a heavy page may take its time, and the one before stays until it is there.
  const shownPage = useDeferredValue<PageKey | ''>(activePage, '');
  const page =
    shownPage &&
    PAGES[shownPage]({
      ...props,
      hasAccount: props.accountData.selectedAccount !== null,
      openTool,
      requestedToolId,
      onToolRequestHandled: () => setRequestedToolId(''),
      connectVpn,
    });
  return (
    <main className="app-shell">
      <AppTopBar
        activePage={activePage}
        lastNavigationPage={navActivePage}
        hasUnreadNotifications={props.notificationsRuntime.hasUnreadBadge}
        navigationLocked={profileWaitingActive}
        onSelectPage={selectPage}
        onOpenAccounts={props.onOpenAccounts}
        qkdActivity={props.qkdActivity}
      />
      <section
        className={classNames(
          'app-root',
          shownPage === NETWORK_PAGE && 'app-root--network',
          EDGE_TO_EDGE_PAGES.includes(shownPage) && 'app-root--v2',
        )}
      >
        <Suspense>
          <Failsafe key={shownPage} fallback={PageFailed}>
            {page}
          </Failsafe>
        </Suspense>
      </section>
      <AppNavBar items={items} activeKey={navActivePage} onSelect={selectItem} />
      <ToastLayer />
      <IntroOverlays activePage={activePage} holdTips={networkRuntime.isAwaitingMfa} />
      <div id={OVERLAY_ROOT_ID} className="app-overlay-root" />
    </main>
  );
}
