import { lazy, Suspense, useEffect, useState } from 'react';
import { useAppFeatures } from '../features.ts';
import { createPageLog } from '../pageLog.ts';
import { useStore } from '../store.ts';
import { createRoot } from './root.ts';
import { StartScreen } from './StartScreen.tsx';
import { mainScreen } from './screen.ts';
import '../shell/shell.css';

// The runtimes and the app's frame come while the accounts are verified.
const MainFrame = lazy(async () => ({ default: (await import('./MainFrame.tsx')).MainFrame }));

const log = createPageLog('app');

export function MainWindow() {
  const [root] = useState(() => createRoot());
  useEffect(() => {
    log('Renderer mounted', { route: window.location.hash });
    return root.start();
  }, [root]);
  const { route } = useStore(root.navigation);
  const { verifying } = useStore(root.accounts);
  const { status } = useStore(root.startup);
  const { loaded } = useAppFeatures();
  const screen = mainScreen(route, loaded && !verifying, status);
  return (
    <>
      {screen !== 'app' && <StartScreen root={root} screen={screen} />}
      <Suspense fallback={screen === 'app' && <StartScreen root={root} screen="preparing" />}>
        <MainFrame root={root} isOpen={screen === 'app'} />
      </Suspense>
    </>
  );
}
