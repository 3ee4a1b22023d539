/** What the host wants to know of the main window's page. */
import type { AccountRecord } from '../accounts/accounts.ts';
import { derive, endAll, follow } from '../store.ts';
import type { Root } from './root.ts';

export function reportToHost({ accounts, network, shownPage }: Pick<Root, 'accounts' | 'network' | 'shownPage'>) {
  const tone = derive([network], () => network.getState().statusTone);
  const account = derive([accounts], () => {
    const { data, verifying } = accounts.getState();
    return verifying || data.status !== 'ready' ? 'unread' : data.selectedAccount;
  });
  return endAll([
    follow(tone, (now) => void globalThis.desktopBridge?.send?.('report-connection-state', now)),
    follow(shownPage, (page) => void globalThis.desktopBridge?.setWidgetHostPage?.(page).catch(() => {})),
    follow(account, (selected) => void (selected === 'unread' || reportAccount(selected))),
  ]);
}

function reportAccount(account: AccountRecord | null) {
  const { email = '', companyName: company = '' } = account ?? {};
  globalThis.desktopBridge?.send?.('report-active-account', { email, company });
}
