/** Keeps the host informed about the connection, the page, the account and the language. */
import i18next, { t } from 'i18next';
import { OWN_TEXT_NAMES } from '../../../../contract/index.ts';
import type { AccountListStore } from '../accounts/accountList.ts';
import type { AccountRecord } from '../accounts/accounts.ts';
import type { PageKey } from '../routes.ts';
import { derive, endAll, follow, type Readable } from '../store.ts';
import type { Runtimes } from './runtimes.ts';

interface Reported extends Pick<Runtimes, 'network'> {
  accounts: AccountListStore;
  shownPage: Readable<PageKey>;
}

export function reportToHost({ accounts, network, shownPage }: Reported) {
  const tone = derive([network], () => network.getState().statusTone);
  const account = derive([accounts], () => {
    const { data, verifying } = accounts.getState();
    return verifying || data.status !== 'ready' ? 'unread' : data.selectedAccount;
  });
  reportWords();
  i18next.on('languageChanged', reportWords);
  return endAll([
    () => i18next.off('languageChanged', reportWords),
    follow(tone, (now) => void globalThis.desktopBridge?.send?.('report-connection-state', now)),
    follow(shownPage, (page) => void globalThis.desktopBridge?.setWidgetHostPage?.(page).catch(() => {})),
    follow(account, (selected) => void (selected === 'unread' || reportAccount(selected))),
  ]);
}

function reportAccount(account: AccountRecord | null) {
  const { email = '', companyName: company = '' } = account ?? {};
  globalThis.desktopBridge?.send?.('report-active-account', { email, company });
}

/** Sends the translations of the host's texts. The host replaces their placeholders itself. */
const reportWords = () =>
  globalThis.desktopBridge?.send?.(
    'host-words',
    Object.fromEntries(OWN_TEXT_NAMES.map((name) => [name, t(name, { skipInterpolation: true })])),
  );
