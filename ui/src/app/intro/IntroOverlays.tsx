/** The layers of the first start, above the shell's pages and below its dialogs. */
import { lazy, Suspense, useState } from 'react';
import { useOverlayModalOpen } from '../kit/dialog/overlays.ts';
import { usePresence } from '../kit/dialog/presence.ts';
import { isNavPage, type NavPage, type PageKey } from '../routes.ts';
import { introStore, useIntroState } from './introStore.ts';
import { LaunchAnimation } from './LaunchAnimation.tsx';

// Most starts show none of these.
const IntroductionPager = lazy(async () => ({ default: (await import('./IntroductionPager.tsx')).IntroductionPager }));
const PrivacyNotice = lazy(async () => ({ default: (await import('./PrivacyNotice.tsx')).PrivacyNotice }));
const PageTip = lazy(async () => ({ default: (await import('./PageTip.tsx')).PageTip }));

interface IntroOverlaysProps {
  activePage: PageKey;
  /** The user has something more urgent to do on the page. */
  holdTips?: boolean;
}

export function IntroOverlays({ activePage, holdTips = false }: IntroOverlaysProps) {
  const state = useIntroState();
  const notice = usePresence(state.showsPrivacyNotice);
  const introduction = usePresence(state.showsIntroduction);
  const showsTip = !holdTips && introStore.showsTip(activePage, state);
  return (
    <>
      <Suspense>
        <TipLayer wantedPage={showsTip && isNavPage(activePage) ? activePage : null} />
        {notice !== 'gone' && (
          <PrivacyNotice presence={notice} active={!state.showsIntroduction} onClose={introStore.closePrivacyNotice} />
        )}
        {introduction !== 'gone' && (
          <IntroductionPager presence={introduction} onFinish={introStore.completeIntroduction} />
        )}
      </Suspense>
      {state.launching && <LaunchAnimation onFinished={introStore.finishLaunch} />}
    </>
  );
}

function TipLayer({ wantedPage }: { wantedPage: NavPage | null }) {
  const dialogOpen = useOverlayModalOpen(wantedPage !== null);
  const shownPage = dialogOpen ? null : wantedPage;
  const presence = usePresence(shownPage !== null);
  // A tip that fades out keeps its words.
  const [lastPage, setLastPage] = useState(shownPage);
  if (shownPage && shownPage !== lastPage) setLastPage(shownPage);
  if (!lastPage || presence === 'gone') return null;
  return (
    <PageTip key={lastPage} page={lastPage} presence={presence} onDismiss={() => introStore.dismissTip(lastPage)} />
  );
}
