import { useEffect, useState } from 'react';
import { systemClock } from '../clock.ts';
import { createPageLog } from '../pageLog.ts';
import { localStore } from '../storage.ts';
import { useStore } from '../store.ts';
import { isDocumentVisible, subscribeToVisibility } from '../visibility.ts';
import { ConnectionController, type RuntimeEnvironment } from './connectionController.ts';
import type { NetworkRuntime, RefreshStartupData, RuntimeStartup } from './runtimeRecord.ts';

const environment: RuntimeEnvironment = {
  clock: systemClock,
  storage: localStore,
  log: createPageLog('network-runtime'),
  isVisible: isDocumentVisible,
  subscribeToVisibility,
};

/** The main window's one VPN connection; called once, by the root component. */
export function useNetworkRuntime(
  startup: RuntimeStartup,
  enabled: boolean,
  activePage: string,
  options: { refreshStartupData?: RefreshStartupData } = {},
): NetworkRuntime {
  const { refreshStartupData } = options;
  const [controller] = useState(
    () => new ConnectionController(environment, { startup, enabled, activePage, refreshStartupData }),
  );
  useEffect(() => controller.start(), [controller]);
  useEffect(
    () => controller.update({ startup, enabled, activePage, refreshStartupData }),
    [controller, startup, enabled, activePage, refreshStartupData],
  );
  return useStore(controller.record);
}
