import { type AccountRecord, selectAccountGateway } from '../accounts/accounts.ts';
import { useRoot } from '../useRoot.ts';

export const shownGateway = (account: AccountRecord | null): string => {
  const { gateways = [], activeGateway = '' } = account ?? {};
  return gateways.includes(activeGateway) ? activeGateway : (gateways[0] ?? '');
};

/** The choice shows at once; one that the backend refuses is taken back, unless another has been made since. */
export function useGatewayChoice(): (gateway: string) => Promise<void> {
  const { accounts } = useRoot();
  return async (gateway) => {
    const account = accounts.getState().data.selectedAccount;
    if (!account) return;
    const before = shownGateway(account);
    accounts.setGateway(account, gateway);
    try {
      await selectAccountGateway(account, gateway);
    } catch {
      if (shownGateway(accounts.getState().data.selectedAccount) === gateway) accounts.setGateway(account, before);
    }
  };
}
