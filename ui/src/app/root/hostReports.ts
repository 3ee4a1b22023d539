/** Keeps the host informed about the connection, the page, the account and the language. */
import i18next, { t } from 'i18next';
import english from '../../../locales/en.json';
import type { AccountRecord } from '../accounts/accounts.ts';
import type { TextKey } from '../i18n.ts';
import { derive, endAll, follow } from '../store.ts';
import type { Root } from './root.ts';

export function reportToHost({ accounts, network, shownPage }: Pick<Root, 'accounts' | 'network' | 'shownPage'>) {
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

const HOST_TEXTS = [
  ...Object.keys(english.notifications.desktop).map((name) => `notifications.desktop.${name}` as TextKey),
  ...Object.keys(english.tools.names).map((name) => `tools.names.${name}` as TextKey),
  'files.anotherUser',
  'widgets.content.rdp.anotherUser',
] as const;

/** Sends the translations of the host's texts. The host replaces their placeholders itself. */
const reportWords = () =>
  globalThis.desktopBridge?.send?.(
    'host-words',
    Object.fromEntries(HOST_TEXTS.map((key) => [inEnglish(key), t(key, { skipInterpolation: true })])),
  );
const inEnglish = (key: TextKey): string => String(i18next.getResource('en', 'translation', key));
