import { useEffect, useState } from 'react';
import type { AccountRecord } from './accounts.ts';

/** Account id -> the URL of the company's icon; empty if it has none. */
export function useAccountIcons(accounts: AccountRecord[]): Record<string, string> {
  const [icons, setIcons] = useState<Record<string, string>>({});
  const key = JSON.stringify(accounts.map(({ id, companyName, email }) => [id, companyName, email]));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` changes when the accounts do
  useEffect(() => {
    let isCurrent = true;
    const load = async () => {
      const entries = await Promise.all(accounts.map(async (account) => [account.id, await loadIcon(account)]));
      if (isCurrent) setIcons(Object.fromEntries(entries));
    };
    void load();
    return () => {
      isCurrent = false;
    };
  }, [key]);
  return icons;
}

async function loadIcon({ companyName, email }: AccountRecord): Promise<string> {
  const reply = await globalThis.desktopBridge?.getAccountIcon?.({ companyName, email }).catch(() => null);
  return reply?.ok && reply.b64 ? `data:${reply.mime || 'application/octet-stream'};base64,${reply.b64}` : '';
}
