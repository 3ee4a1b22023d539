/** The enrolled accounts: reading them, trying again until they can be read, and switching between them. */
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

/** Shorter, and the screen that says so would only flicker. */
export const MIN_ACCOUNTS_LOADING_MS = 1000;
export const ACCOUNTS_RETRY_BASE_MS = 2000;
export const ACCOUNTS_RETRY_MAX_MS = 30_000;

export interface AccountListState {
  data: AccountData;
  /** Until the first load has ended, one way or the other. */
  verifying: boolean;
  lastRead: { loaded: boolean; hasAccount: boolean };
}

/** For `useStore`: whether the client has an account to work with. */
export const hasAccount = ({ data }: AccountListState): boolean => data.selectedAccount !== null;

export interface AccountListController extends Readable<AccountListState> {
  /** Null when the accounts could not be read; it never rejects. */
  reload(): Promise<AccountList | null>;
  /** Adopts a list that was read elsewhere. */
  adopt(list: AccountList): void;
  switchTo(account: AccountRecord, options: { disconnectFirst: boolean }): Promise<AccountList>;
  /** The selected account's. It shows at once; what the backend refuses is taken back. */
  chooseGateway(gateway: string): void;
  /** Settles once every choice has been answered. */
  gatewayChosen(): Promise<void>;
  /** The backend is back: a list that could not be read is asked for at once. */
  retryNow(): void;
  dispose(): void;
}

export function createAccountList(clock: Clock): AccountListController {
  const store = createStore<AccountListState>({
    data: { status: 'loading', error: '', accounts: [], selectedAccount: null },
    verifying: true,
    lastRead: { loaded: false, hasAccount: false },
  });

  // Raised by everything that makes an answer still under way out of date.
  let edition = 0;
  let switching = false;
  /** Account id -> the gateway chosen since the list was last asked for: its answer may not know of it yet. */
  const lateGateways = new Map<string, string>();
  /** Choices that the backend has not answered yet, and which gateways it has meanwhile, by account id. */
  let openChoices = 0;
  const taken = new Map<string, string>();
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
    edition += 1;
    setData({ ...list, status: 'ready', error });
  };

  async function reload(): Promise<AccountList | null> {
    const asked = ++edition;
    const current = () => asked === edition && !switching;
    lateGateways.clear();
    setLoading();
    try {
      const [list] = await Promise.all([withinPatience(loadAccounts(), clock), delay(MIN_ACCOUNTS_LOADING_MS, clock)]);
      if (current()) adopt(list);
      for (const [id, gateway] of lateGateways) setGateway(id, gateway);
      return list;
    } catch (error) {
      const reason = shownError(error, t('accountGate.errors.loadFailed'));
      // The accounts read last stay: without them, nobody could end the tunnel any more.
      if (current()) setData({ ...store.getState().data, status: 'error', error: reason });
      return null;
    } finally {
      store.setState({ ...store.getState(), verifying: false });
    }
  }

  function setGateway(id: string, gateway: string) {
    lateGateways.set(id, gateway);
    const { data } = store.getState();
    const chosen = <A extends AccountRecord | null>(account: A): A =>
      account?.id === id ? { ...account, activeGateway: gateway } : account;
    setData({ ...data, accounts: data.accounts.map(chosen), selectedAccount: chosen(data.selectedAccount) });
  }

  function chooseGateway(gateway: string) {
    const account = store.getState().data.selectedAccount;
    if (!account) return;
    const { id } = account;
    if (!taken.has(id)) taken.set(id, shownGateway(account));
    openChoices += 1;
    setGateway(id, gateway);
    // One after the other, so that the last one counts.
    choices = choices.then(async () => {
      await selectAccountGateway(account, gateway)
        .then(() => taken.set(id, gateway))
        .catch(() => {});
      openChoices -= 1;
      if (openChoices > 0) return;
      for (const entry of taken) setGateway(...entry);
      taken.clear();
    });
  }

  async function switchTo(account: AccountRecord, { disconnectFirst }: { disconnectFirst: boolean }) {
    switching = true;
    setLoading();
    try {
      if (disconnectFirst) await forceDisconnect();
      const list = await switchAccount(account);
      adopt(list);
      return list;
    } catch {
      const list = await loadAccounts().catch(() => null);
      // The backend may have ended between the switch and its answer.
      if (list?.selectedAccount?.id === account.id) {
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

  // ---- While the accounts cannot be read, they are tried again, ever more rarely. ----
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
    const asked = edition;
    const list = await loadAccounts().catch(() => null);
    trying = false;
    // The list may have been asked for anew meanwhile, and have failed again.
    if (list && asked === edition) adopt(list);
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
