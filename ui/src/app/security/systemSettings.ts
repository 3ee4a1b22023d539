/** Pages of the desktop's own settings that the host can open. */
import { useEffect } from 'react';
import { createStore, useStore } from '../store.ts';

interface SettingsTargets {
  /** The targets that the host can open; null until it has answered. "all" if the host cannot list them. */
  known: readonly string[] | 'all' | null;
  /** Targets that could not be opened. */
  failed: readonly string[];
}

const targets = createStore<SettingsTargets>({ known: null, failed: [] });
let isAsked = false;

/** Asks the host once. Pages call this early, so that buttons that depend on the answer do not appear late. */
export async function loadSettingsTargets(): Promise<void> {
  if (isAsked) return;
  isAsked = true;
  const ask = globalThis.desktopBridge?.getSystemSettingsTargets;
  const known = ask ? await ask().catch(() => []) : 'all';
  targets.setState({ ...targets.getState(), known });
}

/** Resolves to whether the target was opened. If not, it is no longer offered. */
export async function openSystemSettingsTarget(target: string): Promise<boolean> {
  const opened = await globalThis.desktopBridge?.openSystemSettings?.(target).catch(() => false);
  const { known, failed } = targets.getState();
  if (!opened) targets.setState({ known, failed: [...failed, target] });
  return opened === true;
}

interface SystemSettingsTarget {
  available: boolean;
  open(): Promise<boolean>;
}

export function useSystemSettingsTarget(target: string): SystemSettingsTarget {
  useEffect(() => void loadSettingsTargets(), []);
  const { known, failed } = useStore(targets);
  const isKnown = known === 'all' ? Boolean(globalThis.desktopBridge?.openSystemSettings) : known?.includes(target);
  return {
    available: target !== '' && isKnown === true && !failed.includes(target),
    open: () => openSystemSettingsTarget(target),
  };
}
