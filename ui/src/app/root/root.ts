/**
 * The main window's state and what drives it; the components only draw what stands here, and reach it by `useRoot`.
 * Every part is a store, with what it can do beside it.
 */
import type { BackendStopNotice, ToolId } from '../../../../contract/index.ts';
import { accountGateActive, gatePage, resolveAccountPresence } from '../accountGate.ts';
import { resetAccountGate } from '../accounts/accountGateStore.ts';
import { type AccountListController, type AccountListState, createAccountList } from '../accounts/accountList.ts';
import { createEnrolmentQr, type EnrolmentQr } from '../accounts/enrolmentQr.ts';
import { type Clock, systemClock } from '../clock.ts';
import { type AppFeatures, appFeatures, loadAppFeatures } from '../features.ts';
import type { QkdActivity } from '../files/filesRuntime.ts';
import {
  DEFAULT_PAGE,
  type NavPage,
  NETWORK_PAGE,
  navigateTo,
  navPageFor,
  normalizePage,
  normalizeRoute,
  type PageKey,
  ROUTES,
} from '../routes.ts';
import { createStore, derive, endAll, type Readable, type Store } from '../store.ts';
import { createDirectorySignIn, type DirectorySignIn } from './directorySignIn.ts';
import { reportToHost } from './hostReports.ts';
import { createNavigation, type Navigation } from './navigation.ts';
import { createRuntimes, type Runtimes } from './runtimes.ts';
import { createStartup, type StartupController } from './startup.ts';

export interface Root extends Runtimes {
  navigation: Navigation;
  /** The page asked for, or the one that the account gate shows in its place. */
  shownPage: Readable<PageKey>;
  /** The navigation item that the shown page belongs to. */
  navPage: Readable<NavPage>;
  /** The client requires an account and has none. */
  gateActive: Readable<boolean>;
  accounts: AccountListController;
  startup: StartupController;
  signIn: DirectorySignIn;
  enrolmentQr: EnrolmentQr;
  /** The account list stands in front of the network page. */
  listOpen: Store<boolean>;
  /** A short notice of the accounts screen: "added" or "removed". */
  accountNotice: Store<string>;
  /** The profiles page waits for a certificate, and navigation with it. */
  profileWaiting: Store<boolean>;
  backendNotice: Store<BackendStopNotice | null>;
  qkdActivity: Store<QkdActivity>;
  /** The tool that the tools page is to open next. */
  requestedTool: Store<ToolId | null>;

  selectPage(page: string): void;
  openTool(id: ToolId): void;
  /** Connects from any page; what has to be asked for first is asked on the network page. */
  connect(): void;
  openAccounts(): void;
  /** From the account list to the access profiles of the selected account. */
  openProfiles(): void;
  /** Back from the account list to where the user was, when nothing has changed there. */
  closeAccounts(): void;
  /** From the account list into the app, with the data of the account now selected. */
  enterApp(): void;
  /** Begins the start-up and listens to the host; the function that it returns ends both. */
  start(): () => void;
}

function isGateActive({ data, lastRead }: AccountListState, features: AppFeatures): boolean {
  const presence = resolveAccountPresence({
    readNow: data.status === 'ready',
    hasAccountNow: data.selectedAccount !== null,
    lastRead,
    accountOnDisk: features.accountOnDisk,
  });
  return accountGateActive({ requiresAccount: features.requiresAccount, ...presence });
}

export function createRoot(clock: Clock = systemClock): Root {
  const openedOnAccounts = normalizeRoute(window.location.hash) === ROUTES.ACCOUNTS;
  const navigation = createNavigation();
  const accounts = createAccountList(clock);
  const startup = createStartup(clock, navigation, accounts);
  const signIn = createDirectorySignIn(navigation, startup);
  const enrolmentQr = createEnrolmentQr(() => void accounts.reload());

  const gateActive = derive([accounts, appFeatures], () => isGateActive(accounts.getState(), appFeatures.getState()));
  const shownPage = derive([navigation, gateActive], () => gatePage(navigation.getState().page, gateActive.getState()));
  const navPage = derive([navigation, shownPage], () =>
    navPageFor(shownPage.getState(), navigation.getState().lastNavPage),
  );
  const qkdActivity = createStore<QkdActivity>('idle');
  const { runtimes, startRuntimes } = createRuntimes(clock, { accounts, startup, shownPage, qkdActivity });

  const listOpen = createStore(openedOnAccounts);
  const accountNotice = createStore('');
  const profileWaiting = createStore(false);
  const backendNotice = createStore<BackendStopNotice | null>(null);
  const requestedTool = createStore<ToolId | null>(null);
  let startPage: typeof DEFAULT_PAGE | typeof NETWORK_PAGE = openedOnAccounts ? NETWORK_PAGE : DEFAULT_PAGE;

  function selectPage(requested: string) {
    const page = normalizePage(requested);
    if (page === 'profile') return openAccounts();
    if (profileWaiting.getState()) return;
    listOpen.setState(false);
    navigation.go(ROUTES.APP, gatePage(page, gateActive.getState()));
  }

  function openProfiles() {
    listOpen.setState(false);
    navigation.go(ROUTES.APP, 'profile');
  }

  function openTool(id: ToolId) {
    if (!gateActive.getState()) requestedTool.setState(id);
    selectPage('widgets');
  }

  function connect() {
    const { hasIdentity, hasMfa } = runtimes.network.getState();
    if (!hasIdentity || hasMfa) selectPage(NETWORK_PAGE);
    if (hasIdentity) void runtimes.network.toggleConnection();
  }

  function openAccounts() {
    resetAccountGate();
    listOpen.setState(true);
    accountNotice.setState('');
    void accounts.reload();
    if (navigation.getState().route === ROUTES.APP) navigation.go(ROUTES.APP, NETWORK_PAGE);
    else startPage = NETWORK_PAGE;
  }

  function enterApp() {
    listOpen.setState(false);
    const { route, page } = navigation.getState();
    if (route !== ROUTES.APP || page === NETWORK_PAGE) void startup.restartStartup(NETWORK_PAGE);
  }

  function closeAccounts() {
    const { selectedAccount } = accounts.getState().data;
    const unchanged = selectedAccount?.id === startup.loadedFor();
    if (unchanged && startup.getState().status === 'ready') listOpen.setState(false);
    else enterApp();
  }

  /** The first run waits for the accounts, and for a sign-in that is under way. */
  function startWhenVerified() {
    const verified = !accounts.getState().verifying && appFeatures.getState().loaded;
    const signingIn = navigation.getState().route === ROUTES.AUTH_PENDING;
    if (verified && !signingIn && startup.getState().status === 'idle') void startup.runStartup(startPage);
  }

  function followAddress() {
    if (normalizeRoute(window.location.hash) === ROUTES.ACCOUNTS) openAccounts();
    else navigation.followAddress();
  }

  function listenToHost(): (() => void)[] {
    const on = globalThis.desktopBridge?.on;
    if (!on) return [];
    const onBackendBack = () => {
      accounts.retryNow();
      startup.rerunIfUnfinished();
      void startup.followAccount();
    };
    return [
      on('python-bridge-reset', onBackendBack),
      on('system-resumed', onBackendBack),
      on('refresh-app-variables', () => {
        void accounts.reload();
        if (startup.getState().status === 'idle') startup.loadEarly();
        else startup.refreshStartupData().catch(() => {}); // What is shown stays.
      }),
      on('backend-crashed', (notice) => backendNotice.setState({ ...notice, ts: notice.ts || clock.now() })),
      on('navigate-to-page', ({ page }) => {
        if (page.trim() && navigation.getState().route === ROUTES.APP) selectPage(page.trim());
      }),
      on('auth-started', signIn.onStarted),
      on('ad-auth-result', (result) => void signIn.onResult(result)),
      on('totp-qr', enrolmentQr.onPushed),
    ];
  }

  function followPlace() {
    let { page } = navigation.getState();
    return navigation.subscribe(() => {
      const before = page;
      page = navigation.getState().page;
      if (before === 'profile' && page !== before) startup.leaveProfiles();
      startWhenVerified();
    });
  }

  /** The gate showed the network page in place of the one asked for. Once it opens, the user stays where they are. */
  function followGate() {
    const { route, page } = navigation.getState();
    if (!gateActive.getState() && route === ROUTES.APP) navigation.go(ROUTES.APP, gatePage(page, true));
  }

  function start() {
    if (!window.location.hash) navigateTo(ROUTES.BOOT);
    window.addEventListener('hashchange', followAddress);
    const followAccount = () => void startup.followAccount();
    const ends = [
      () => window.removeEventListener('hashchange', followAddress),
      ...listenToHost(),
      followPlace(),
      gateActive.subscribe(followGate),
      appFeatures.subscribe(startWhenVerified),
      accounts.subscribe(startWhenVerified),
      accounts.subscribe(followAccount),
      startup.subscribe(followAccount),
      accounts.dispose,
      startRuntimes(),
      reportToHost({ accounts, shownPage, ...runtimes }),
    ];
    void loadAppFeatures();
    void accounts.reload();
    startup.loadEarly();
    globalThis.desktopBridge?.restoreWidgetWindows?.().catch(() => {});
    return endAll(ends);
  }

  return {
    ...runtimes,
    navigation,
    shownPage,
    navPage,
    gateActive,
    accounts,
    startup,
    signIn,
    enrolmentQr,
    listOpen,
    accountNotice,
    profileWaiting,
    backendNotice,
    qkdActivity,
    requestedTool,
    selectPage,
    openTool,
    connect,
    openAccounts,
    openProfiles,
    closeAccounts,
    enterApp,
    start,
  };
}
