/** The layers of the first start, above the shell's pages and below its dialogs. */
import { lazy, Suspense, useState } from 'react';
import { useOverlayModalOpen } from '../kit/dialog/overlays.ts';
import { usePresence } from '../kit/dialog/presence.ts';
import { LoadedPart } from '../kit/LoadedPart.tsx';
import { isNavPage, type NavPage } from '../routes.ts';
import { useStore } from '../store.ts';
import { useRoot } from '../useRoot.ts';
import { introStore, useIntroState } from './introStore.ts';
import { LaunchAnimation } from './LaunchAnimation.tsx';

// Loaded on demand, since most starts show neither.
const FirstSteps = lazy(async () => ({ default: (await import('./FirstSteps.tsx')).FirstSteps }));
const PageTip = lazy(async () => ({ default: (await import('./PageTip.tsx')).PageTip }));

export function IntroOverlays() {
  const { shownPage, network } = useRoot();
  const activePage = useStore(shownPage);
  // Tips wait while the user is asked for an MFA code.
  const holdTips = useStore(network, ({ isAwaitingMfa }) => isAwaitingMfa);
  const state = useIntroState();
  const notice = usePresence(state.showsPrivacyNotice);
  const introduction = usePresence(state.showsIntroduction);
  const showsTip = !holdTips && introStore.showsTip(activePage, state);
  return (
    <>
      <Suspense>
        <TipLayer wantedPage={showsTip && isNavPage(activePage) ? activePage : null} />
      </Suspense>
      <LoadedPart when={notice !== 'gone' || introduction !== 'gone'}>
        <FirstSteps introduction={introduction} notice={notice} />
      </LoadedPart>
      {state.launching && <LaunchAnimation onFinished={introStore.finishLaunch} />}
    </>
  );
}

function TipLayer({ wantedPage }: { wantedPage: NavPage | null }) {
  const dialogOpen = useOverlayModalOpen(wantedPage !== null);
  const shownPage = dialogOpen ? null : wantedPage;
  const presence = usePresence(shownPage !== null);
  // Keeps the text of a tip while it fades out.
  const [lastPage, setLastPage] = useState(shownPage);
  if (shownPage && shownPage !== lastPage) setLastPage(shownPage);
  if (!lastPage || presence === 'gone') return null;
  return (
    <PageTip key={lastPage} page={lastPage} presence={presence} onDismiss={() => introStore.dismissTip(lastPage)} />
  );
}
