/** Loads the start-up data, and keeps it in step with the selected account. */
import type { AccountListController } from '../accounts/accountList.ts';
import type { Clock } from '../clock.ts';
import { toastStore } from '../kit/toast.ts';
import { noAnswer, PATIENCE_MS } from '../patience.ts';
import { DEFAULT_PAGE, type PageKey, ROUTES } from '../routes.ts';
import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';
import {
  buildStartupData,
  clearQueryProfiles,
  fetchStartupData,
  INITIAL_STARTUP_DATA,
  type LoadedStartup,
  NOTHING_LOADED,
  type StartupData,
  startPageForSelection,
} from '../vpn/startupData.ts';
import type { Navigation } from './navigation.ts';

/** After a reset or a resume the backend gets a moment to come up. */
const RERUN_DELAY_MS = 250;
const FOLLOW_AGAIN_MS = 5000;
/** Long enough to be read by somebody who did nothing to bring it about. */
const FAILURE_TOAST_MS = 8000;

export interface StartupController extends Readable<StartupData> {
  /** Asks for the data ahead of the first run, which then takes it from here. */
  loadEarly(): void;
  /** Loads behind the loading screen and opens the app on the page. */
  runStartup(page?: PageKey): Promise<void>;
  restartStartup(page?: PageKey): Promise<void>;
  /** Loads behind the pages, and then shows the landing page if one is given. Rejects, and changes nothing, when the data cannot be loaded. */
  refreshStartupData(landing?: PageKey): Promise<StartupData>;
  /** The backend started over or the computer woke up: a start-up that had not ended runs again. */
  rerunIfUnfinished(): void;
  /** Loads anew when another account has been selected since the last load. */
  followAccount(): Promise<void>;
  /** The account whose data it is; empty while that is not known. */
  loadedFor(): string;
  leaveProfiles(): void;
}

export function createStartup(
  clock: Clock,
  navigation: Navigation,
  accounts: Pick<AccountListController, 'getState'>,
): StartupController {
  const store = createStore(INITIAL_STARTUP_DATA);
  const accountId = () => accounts.getState().data.selectedAccount?.id ?? '';

  let loadedFor = '';
  /** The account whose data is being loaded because it was selected. */
  let following: string | null = null;
  // Loads are numbered as they are asked for: whatever is older than what is shown changes nothing.
  let asked = 0;
  let lastRun = 0;
  let shown = 0;
  let early: { loading: Promise<LoadedStartup>; since: number } | null = null;

  function show(number: number, account: string, loaded: LoadedStartup): StartupData {
    if (number >= shown) {
      shown = number;
      loadedFor = account;
      store.setState(buildStartupData(loaded));
    }
    return store.getState();
  }

  async function runStartup(page: PageKey = DEFAULT_PAGE): Promise<void> {
    const number = ++asked;
    lastRun = number;
    const account = accountId();
    store.setState({ ...store.getState(), status: 'loading', error: '' });

    let failed = false;
    const fail = (error: unknown) => {
      if (number !== lastRun || failed) return;
      failed = true;
      if (accountId() && store.getState().status !== 'ready') {
        store.setState({ ...store.getState(), status: 'error', error: shownError(error) });
        return;
      }
      // Without an account the app opens all the same: one can be added there, and the tools need none.
      if (store.getState().status !== 'ready') {
        show(number, '', NOTHING_LOADED);
        toastStore.show(shownError(error), { tone: 'error', duration: FAILURE_TOAST_MS });
      }
      navigation.go(ROUTES.APP, page);
    };
    const { loading, since } = early ?? { loading: fetchStartupData(), since: clock.now() };
    early = null;
    const stopWaiting = clock.after(since + PATIENCE_MS - clock.now(), () => fail(noAnswer()));
    try {
      const loaded = await loading;
      if (number !== lastRun) return;
      // An answer that outlasted our patience is still welcome, but the user may be elsewhere by now.
      const alreadyOpen = failed && store.getState().status === 'ready';
      const { bootstrap } = show(number, account, loaded);
      if (!alreadyOpen) navigation.go(ROUTES.APP, startPageForSelection(bootstrap, page));
    } catch (error) {
      fail(error);
    } finally {
      stopWaiting();
    }
  }

  async function restartStartup(page: PageKey = DEFAULT_PAGE): Promise<void> {
    navigation.go(ROUTES.BOOT);
    navigation.showPage(page);
    await runStartup(page);
  }

  async function refreshStartupData(landing?: PageKey): Promise<StartupData> {
    const number = ++asked;
    const account = accountId();
    const loaded = await fetchStartupData();
    if (number < lastRun) return store.getState();
    const isBehindFailure = store.getState().status === 'error';
    const data = show(number, account, loaded);
    const page = landing ?? (isBehindFailure ? navigation.getState().page : null);
    if (page) navigation.go(ROUTES.APP, startPageForSelection(data.bootstrap, page));
    return data;
  }

  async function followAccount(): Promise<void> {
    if (store.getState().status !== 'ready' || accounts.getState().data.status !== 'ready') return;
    const account = accountId();
    if (account === loadedFor || account === following) return;
    following = account;
    try {
      await refreshStartupData();
    } catch {
      if (following !== account) return;
      // Until then nothing can be connected: the data is another account's.
      if (account) clock.after(FOLLOW_AGAIN_MS, () => void followAccount());
      else show(++asked, '', NOTHING_LOADED);
    } finally {
      if (following === account) following = null;
    }
  }

  const isFinished = () => navigation.getState().route !== ROUTES.BOOT && store.getState().status === 'ready';

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    loadEarly() {
      early = { loading: fetchStartupData(), since: clock.now() };
      early.loading.catch(() => {}); // The run that takes it deals with the failure.
    },
    runStartup,
    restartStartup,
    refreshStartupData,
    rerunIfUnfinished() {
      if (!isFinished()) clock.after(RERUN_DELAY_MS, () => isFinished() || void restartStartup());
    },
    followAccount,
    loadedFor: () => loadedFor,
    leaveProfiles: () => store.setState(clearQueryProfiles(store.getState())),
  };
}
