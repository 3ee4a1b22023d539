import { Suspense, useDeferredValue } from 'react';
import { useTranslation } from 'react-i18next';
import { IntroOverlays } from '../intro/IntroOverlays.tsx';
import { OVERLAY_ROOT_ID } from '../kit/dialog/overlays.ts';
import { classNames } from '../kit/tones.ts';
import { ToastLayer } from '../kit/tool/ToastLayer.tsx';
import { NAMED_PAGES, NETWORK_PAGE, type PageKey } from '../routes.ts';
import { useStore } from '../store.ts';
import { TrayBridge } from '../tray/useTrayBridge.ts';
import { useRoot } from '../useRoot.ts';
import { Failsafe, PageFailed } from './Failsafe.tsx';
import { AppNavBar } from './NavBar.tsx';
import { EDGE_TO_EDGE_PAGES, PAGES } from './pages.tsx';
import { AppTopBar } from './TopBar.tsx';
import { useHandOffs } from './useHandOffs.ts';

/** The frame of the main window: the page, the bars, and everything above them. */
export function AppShell() {
  useHandOffs();
  return (
    <main className="app-shell">
      {/* At the end, screen readers would not say which control gets the focus back when a dialog closes. */}
      <div id={OVERLAY_ROOT_ID} className="app-overlay-root" />
      <AppTopBar />
      <ShownPage />
      <AppNavBar />
      <ToastLayer />
      <IntroOverlays />
      <TrayBridge />
    </main>
  );
}

function ShownPage() {
  const { t } = useTranslation();
  // Deferred, so that the bars react immediately and the previous page stays until the next one is ready.
  const page = useDeferredValue<PageKey | ''>(useStore(useRoot().shownPage), '');
  const named = NAMED_PAGES.find(({ key }) => key === page);
  const Page = page && PAGES[page];
  return (
    <section
      className={classNames(
        'app-root',
        page === NETWORK_PAGE && 'app-root--network',
        EDGE_TO_EDGE_PAGES.includes(page) && 'app-root--v2',
      )}
    >
      {/* Screen readers would say nothing when another page opens, nor at the first Tab there. */}
      <span className="visually-hidden" aria-live="polite">
        {named && t(named.labelKey)}
      </span>
      <Suspense>
        <Failsafe key={page} fallback={PageFailed}>
          {Page && <Page />}
        </Failsafe>
      </Suspense>
    </section>
  );
}
