import { lazy, Suspense, useDeferredValue, useEffect, useState } from 'react';
import { useAppFeatures } from '../features.ts';
import { createPageLog } from '../pageLog.ts';
import { useStore } from '../store.ts';
import { RootContext } from '../useRoot.ts';
import { createRoot } from './root.ts';
import { StartScreen } from './StartScreen.tsx';
import { mainScreen } from './screen.ts';
import '../shell/shell.css';

const loadFrame = () => import('./MainFrame.tsx');
const MainFrame = lazy(loadFrame);
const log = createPageLog('app');

export function MainWindow() {
  const [root] = useState(() => createRoot());
  useEffect(() => {
    log('Renderer mounted', { route: window.location.hash });
    // Loads the code while the accounts are verified. If this fails, rendering it reports the error.
    loadFrame().catch(() => {});
    return root.start();
  }, [root]);

  const route = useStore(root.navigation, (place) => place.route);
  const accountsVerifying = useStore(root.accounts, (accounts) => accounts.verifying);
  const status = useStore(root.startup, (startup) => startup.status);
  const { loaded } = useAppFeatures();
  const wanted = mainScreen(route, loaded && !accountsVerifying, status);
  // Deferred, so that the previous screen stays until the app's code has been loaded.
  const opened = useDeferredValue(wanted);
  const screen = wanted === 'app' ? opened : wanted;
  return (
    <RootContext value={root}>
      <Suspense>{screen === 'app' ? <MainFrame /> : <StartScreen screen={screen} />}</Suspense>
    </RootContext>
  );
}
