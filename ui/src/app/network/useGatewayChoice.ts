import { useEffect, useRef } from 'react';
import { type AccountRecord, selectAccountGateway } from '../accounts/accounts.ts';

export const shownGateway = (account: AccountRecord | null): string => {
  const { gateways = [], activeGateway = '' } = account ?? {};
  return gateways.includes(activeGateway) ? activeGateway : (gateways[0] ?? '');
};

/** The choice shows at once; one that the backend refuses is taken back, unless another has been made since. */
export function useGatewayChoice(
  account: AccountRecord | null,
  onGatewaySelected: (account: AccountRecord, gateway: string) => void,
): (gateway: string) => Promise<void> {
  const shown = useRef('');
  useEffect(() => {
    shown.current = shownGateway(account);
  }, [account]);

  return async (gateway) => {
    if (!account) return;
    const before = shownGateway(account);
    onGatewaySelected(account, gateway);
    try {
      await selectAccountGateway(account, gateway);
    } catch {
      if (shown.current === gateway) onGatewaySelected(account, before);
    }
  };
}
