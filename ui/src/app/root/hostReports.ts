/** What the host wants to know of the main window's page. */
import { useEffect } from 'react';
import type { ConnectionTone } from '../../../../contract/index.ts';
import type { AccountListState } from '../accounts/accountList.ts';
import type { PageKey } from '../routes.ts';

export function useHostReports(page: PageKey, tone: ConnectionTone, { data, verifying }: AccountListState): void {
  useEffect(() => globalThis.desktopBridge?.send?.('report-connection-state', tone), [tone]);

  useEffect(() => {
    globalThis.desktopBridge?.setWidgetHostPage?.(page).catch(() => {});
  }, [page]);

  const known = !verifying && data.status === 'ready';
  const email = data.selectedAccount?.email ?? '';
  const company = data.selectedAccount?.companyName ?? '';
  useEffect(() => {
    if (known) globalThis.desktopBridge?.send?.('report-active-account', { email, company });
  }, [known, email, company]);
}
