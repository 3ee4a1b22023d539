/** The main window with all its pages, and the simulated backend and host behind it. */
import { cleanup, render } from '@testing-library/react';
import { onTestFinished } from 'vitest';
import type { SceneName } from '../../../dev/backend/scenes.ts';
import { App } from '../app/App.tsx';
import { installBrowserBackend } from './browserBackend.ts';
import type { FakeBridge } from './fakeBridge.ts';
import { installFakeLocks } from './fakeLocks.ts';
import { skipWaiting } from './user.ts';

interface ClientOptions {
  scene?: SceneName;
  /** Starts with the introduction, as on a new computer. */
  introduction?: boolean;
}

/**
 * Opens the main window until the test ends. `simulation` then controls the backend, and the returned bridge the host.
 * Time only passes while the test waits.
 */
export function openClient({ scene = 'account', introduction = false }: ClientOptions = {}): FakeBridge {
  skipWaiting();
  installFakeLocks();
  localStorage.clear();
  sessionStorage.clear();
  if (!introduction) skipIntroduction();
  history.replaceState(null, '', `?scene=${scene}#/boot`);
  const bridge = installBrowserBackend();
  render(<App />);
  onTestFinished(cleanup);
  return bridge;
}

/** Marks the introduction and all tips as seen. */
function skipIntroduction(): void {
  for (const key of ['intro.completed.v1', 'privacyNotice.seen.v2']) localStorage.setItem(`orvex.${key}`, 'true');
  localStorage.setItem('orvex.tips.dismissed.v1', '["home","network","security","settings","widgets"]');
  sessionStorage.setItem('orvex.launch.played.v1', 'true');
}
