/** Loads the enrolled accounts, with retries, and switches between them. */
import { t } from 'i18next';
import { type Clock, delay } from '../clock.ts';
import { withinPatience } from '../patience.ts';
import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';
import { forceDisconnect } from '../vpn/vpnRequests.ts';
import {
  type AccountData,
  type AccountList,
  type AccountRecord,
  loadAccounts,
  selectAccountGateway,
  shownGateway,
  switchAccount,
} from './accounts.ts';

/** The loading screen is shown at least this long, so that it does not flicker. */
const MIN_ACCOUNTS_LOADING_MS = 1000;
const ACCOUNTS_RETRY_BASE_MS = 2000;
const ACCOUNTS_RETRY_MAX_MS = 30_000;

export interface AccountListState {
  data: AccountData;
  /** True until the first load has succeeded or failed. */
  verifying: boolean;
  lastRead: { loaded: boolean; hasAccount: boolean };
}

/** For `useStore`: whether the client has an account to work with. */
export const hasAccount = ({ data }: AccountListState): boolean => data.selectedAccount !== null;

export interface AccountListController extends Readable<AccountListState> {
  /** Resolves to null if the accounts cannot be loaded. Never rejects. */
  reload(): Promise<AccountList | null>;
  /** Takes over a list that was loaded elsewhere. */
  adopt(list: AccountList): void;
  switchTo(account: AccountRecord, options: { disconnectFirst: boolean }): Promise<AccountList>;
  /** Changes the gateway of the selected account. The change is shown at once, and undone if the backend refuses it. */
  chooseGateway(gateway: string): void;
  /** Resolves when the backend has answered all changes of gateways. */
  gatewayChosen(): Promise<void>;
  /** Called when the backend is running again. Loads the accounts at once if the last attempt failed. */
  retryNow(): void;
  dispose(): void;
}

export function createAccountList(clock: Clock): AccountListController {
  const store = createStore<AccountListState>({
    data: { status: 'loading', error: '', accounts: [], selectedAccount: null },
    verifying: true,
    lastRead: { loaded: false, hasAccount: false },
  });

  // Increased by every change, so that answers to earlier requests can be ignored.
  let revision = 0;
  let switching = false;
  /** Account id -> the gateway chosen since the list was last requested. The answer may not include it yet. */
  const recentGateways = new Map<string, string>();
  /** The number of changes that the backend has not answered yet. */
  let openChoices = 0;
  /** Account id -> the gateway that the backend uses in the meantime. */
  const acceptedGateways = new Map<string, string>();
  let choices: Promise<void> = Promise.resolve();

  const setData = (data: AccountData) => {
    const before = store.getState();
    const lastRead =
      data.status === 'ready' ? { loaded: true, hasAccount: data.selectedAccount !== null } : before.lastRead;
    store.setState({ ...before, data, lastRead });
    scheduleRetry();
  };
  const setLoading = () => setData({ ...store.getState().data, status: 'loading', error: '' });
  const adopt = (list: AccountList, error = '') => {
    revision += 1;
    setData({ ...list, status: 'ready', error });
  };

  async function reload(): Promise<AccountList | null> {
    const asked = ++revision;
    const isCurrent = () => asked === revision && !switching;
    recentGateways.clear();
    setLoading();
    try {
      const [list] = await Promise.all([withinPatience(loadAccounts(), clock), delay(MIN_ACCOUNTS_LOADING_MS, clock)]);
      if (isCurrent()) adopt(list);
      for (const [id, gateway] of recentGateways) setGateway(id, gateway);
      return list;
    } catch (error) {
      const reason = shownError(error, t('accountGate.errors.loadFailed'));
      // The last known accounts are kept: without them, the user could no longer disconnect the VPN.
      if (isCurrent()) setData({ ...store.getState().data, status: 'error', error: reason });
      return null;
    } finally {
      store.setState({ ...store.getState(), verifying: false });
    }
  }

  function setGateway(id: string, gateway: string) {
    recentGateways.set(id, gateway);
    const { data } = store.getState();
    const chosen = <A extends AccountRecord | null>(account: A): A =>
      account?.id === id ? { ...account, activeGateway: gateway } : account;
    setData({ ...data, accounts: data.accounts.map(chosen), selectedAccount: chosen(data.selectedAccount) });
  }

  function chooseGateway(gateway: string) {
    const account = store.getState().data.selectedAccount;
    if (!account) return;
    const { id } = account;
    if (!acceptedGateways.has(id)) acceptedGateways.set(id, shownGateway(account));
    openChoices += 1;
    setGateway(id, gateway);
    // Sent one after the other, so that the last choice wins.
    choices = choices.then(async () => {
      const accepted = await selectAccountGateway(account, gateway).then(
        () => gateway,
        () => loadGateway(id),
      );
      if (accepted) acceptedGateways.set(id, accepted);
      openChoices -= 1;
      if (openChoices > 0) return;
      for (const entry of acceptedGateways) setGateway(...entry);
      acceptedGateways.clear();
    });
  }

  /** The backend may have changed the gateway, but ended before it answered. */
  async function loadGateway(id: string): Promise<string> {
    const list = await loadAccounts().catch(() => null);
    return shownGateway(list?.accounts.find((account) => account.id === id) ?? null);
  }

  async function switchTo(account: AccountRecord, { disconnectFirst }: { disconnectFirst: boolean }) {
    const wasSelected = account.id === store.getState().data.selectedAccount?.id;
    switching = true;
    revision += 1;
    setLoading();
    try {
      if (disconnectFirst) await forceDisconnect();
      const list = await switchAccount(account);
      adopt(list);
      return list;
    } catch {
      const list = await loadAccounts().catch(() => null);
      // The backend may have switched accounts, but ended before it answered.
      if (!wasSelected && list?.selectedAccount?.id === account.id) {
        adopt(list);
        return list;
      }
      const failure = t('accountGate.errors.switchFailed');
      if (list) adopt(list, failure);
      else setData({ ...store.getState().data, status: 'error', error: failure });
      throw new Error(failure);
    } finally {
      switching = false;
    }
  }

  // ---- Retries after a failed load, at increasing intervals ----
  let attempts = 0;
  let trying = false;
  let cancelRetry: (() => void) | null = null;

  function scheduleRetry() {
    cancelRetry?.();
    cancelRetry = null;
    if (store.getState().data.status !== 'error') attempts = 0;
    else cancelRetry = clock.after(Math.min(ACCOUNTS_RETRY_MAX_MS, ACCOUNTS_RETRY_BASE_MS * 2 ** attempts++), retryNow);
  }

  async function retryNow() {
    if (trying || store.getState().data.status !== 'error') return;
    cancelRetry?.();
    trying = true;
    const asked = revision;
    const list = await loadAccounts().catch(() => null);
    trying = false;
    // Another load may have started and failed in the meantime.
    if (list && asked === revision) adopt(list);
    else scheduleRetry();
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    reload,
    adopt,
    switchTo,
    chooseGateway,
    gatewayChosen: () => choices,
    retryNow: () => void retryNow(),
    dispose: () => cancelRetry?.(),
  };
}
