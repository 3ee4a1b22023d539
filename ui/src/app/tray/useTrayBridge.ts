import { useEffect, useEffectEvent, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { TrayAction } from '../../../../contract/index.ts';
import type { AccountData } from '../accounts/accounts.ts';
import { systemClock } from '../clock.ts';
import { NETWORK_PAGE, type PageKey } from '../routes.ts';
import { securityCheckStore, useSecurityCheckState } from '../security/securityCheckStore.ts';
import { useZivraAccess } from '../tools/zivra/useZivraAccess.ts';
import type { NetworkRuntime } from '../vpn/runtimeRecord.ts';
import { buildTrayModel, trayTone } from './trayModel.ts';

/** The menu changes once things have settled, not with every step on the way. */
export const TRAY_MODEL_DELAY_MS = 150;

interface TrayBridgeInputs {
  networkRuntime: NetworkRuntime;
  accountData: AccountData;
  accountGateActive?: boolean;
  /** Connecting asks for something in the window. */
  needsWindowToConnect?: boolean;
  connectVpn: () => void;
  openTool: (toolId: string) => void;
  onSelectPage: (page: PageKey) => void;
  onOpenAccounts: () => void;
}

/** Keeps the host's tray menu in step with the page, and carries out its clicks. The app shell calls it once. */
export function useTrayBridge(inputs: TrayBridgeInputs): void {
  const { networkRuntime, accountData, accountGateActive = false } = inputs;
  const { t } = useTranslation();
  const security = useSecurityCheckState();
  const zivraEnabled = useZivraAccess().enabled;
  const hasAccount = accountData.selectedAccount !== null;
  const gateway = accountData.selectedAccount?.activeGateway ?? '';

  const { statusTone, rawStatusLabel, reconnecting, lastError, powerButtonDisabled } = networkRuntime;
  const model = useMemo(() => {
    const connection = { statusTone, rawStatusLabel, reconnecting, lastError, powerButtonDisabled };
    return buildTrayModel(t, { connection, hasAccount, gateway, accountGateActive, zivraEnabled, security });
  }, [
    t,
    statusTone,
    rawStatusLabel,
    reconnecting,
    lastError,
    powerButtonDisabled,
    hasAccount,
    gateway,
    accountGateActive,
    zivraEnabled,
    security,
  ]);
  useEffect(
    () => systemClock.after(TRAY_MODEL_DELAY_MS, () => globalThis.desktopBridge?.send?.('tray-model', model)),
    [model],
  );
  useEffect(() => () => globalThis.desktopBridge?.send?.('tray-model', null), []);

  const carryOut = useEffectEvent((action: TrayAction) => {
    switch (action.type) {
      case 'toggle-connection':
        return toggleConnection();
      case 'open-accounts':
        return inputs.onOpenAccounts();
      case 'open-tool':
        return action.id ? inputs.openTool(String(action.id)) : undefined;
      case 'run-security':
        securityCheckStore.requestRun();
        return inputs.onSelectPage('security');
      case 'show-security':
        return inputs.onSelectPage('security');
    }
  });
  function toggleConnection() {
    if (!hasAccount) return inputs.onOpenAccounts();
    if (trayTone(networkRuntime) !== 'disconnected') return void networkRuntime.toggleConnection();
    if (inputs.needsWindowToConnect) globalThis.desktopBridge?.send?.('show-main-page', NETWORK_PAGE);
    inputs.connectVpn();
  }
  useEffect(() => globalThis.desktopBridge?.on?.('tray-action', (action) => carryOut(action)), []);
}
