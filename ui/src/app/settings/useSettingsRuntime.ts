import { useEffect, useMemo, useState } from 'react';
import { systemClock } from '../clock.ts';
import { useStore } from '../store.ts';
import type { AppVariables } from '../vpn/startupSelection.ts';
import { createSettingsRuntime, type SettingsRuntime } from './settingsRuntime.ts';

interface SettingsInputs {
  activePage: string;
  startupData: { appVariables: AppVariables | null };
  enabled?: boolean;
}

/** The main window's one settings runtime; called once, by the root component. */
export function useSettingsRuntime({ activePage, startupData, enabled = true }: SettingsInputs): SettingsRuntime {
  const [controller] = useState(() => createSettingsRuntime(systemClock, () => window.location.reload()));
  const server = String(startupData.appVariables?.current_pxds_server ?? '');
  const isShown = enabled && activePage === 'settings';
  useEffect(() => controller.seedCertificateServer(server), [controller, server]);
  useEffect(() => (enabled ? controller.followUpdates() : undefined), [controller, enabled]);
  useEffect(() => {
    if (isShown) controller.load();
  }, [controller, isShown]);
  useEffect(() => controller.dispose, [controller]);
  const state = useStore(controller.record);
  return useMemo(() => ({ ...state, ...controller.actions }), [state, controller]);
}
