/** A directory sign-in: the user is in the sign-in window, and the main window waits for the outcome. */
import type { AuthResultPayload, AuthStartedEvent } from '../../../../contract/index.ts';
import { applyAuthResultToUrl } from '../profiles/authResult.ts';
import { NETWORK_PAGE, type PageKey, ROUTES } from '../routes.ts';
import { createStore, type Store } from '../store.ts';
import type { Navigation } from './navigation.ts';
import type { StartupController } from './startup.ts';

export interface DirectorySignIn {
  /** Why the last sign-in failed, perhaps in no words; null once the user has been told. */
  failure: Store<string | null>;
  onStarted(event: AuthStartedEvent): void;
  onResult(result: AuthResultPayload): Promise<void>;
  cancel(): void;
}

export function createDirectorySignIn(navigation: Navigation, startup: StartupController): DirectorySignIn {
  const failure = createStore<string | null>(null);
  // One result counts for each sign-in; the one after a cancelled sign-in is the cancelled one's.
  let expecting: 'result' | 'cancelled result' | 'nothing' = 'result';
  let returnPage: PageKey = navigation.getState().page;

  return {
    failure,
    onStarted({ status }) {
      if (String(status).toLowerCase() !== 'success') return;
      expecting = 'result';
      failure.setState(null);
      returnPage = navigation.getState().page;
      navigation.go(ROUTES.AUTH_PENDING);
    },
    async onResult(result) {
      const expected = expecting;
      expecting = 'nothing';
      if (expected !== 'result') return;

      // The backend also says other things this way, for which nobody waits.
      const isAwaited = navigation.getState().route === ROUTES.AUTH_PENDING;
      const isUsable = applyAuthResultToUrl(result);
      if (isAwaited && !isUsable) failure.setState(String(result.error ?? ''));
      // The profiles page says why it failed, where the next one starts.
      const page = failure.getState() === null ? returnPage : 'profile';
      await startup.refreshStartupData(page).catch(() => null);
      if (navigation.getState().route === ROUTES.AUTH_PENDING) navigation.go(ROUTES.APP, page);
    },
    cancel() {
      expecting = 'cancelled result';
      void startup.restartStartup(NETWORK_PAGE);
    },
  };
}
