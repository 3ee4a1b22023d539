/** Pages of the desktop's own settings that the host can open. */
import { useEffect } from 'react';
import { createStore, useStore } from '../store.ts';

interface SettingsTargets {
  /** Null until the host has said which there are. A host that cannot say may have them all. */
  known: readonly string[] | 'all' | null;
  /** They did not open when they were asked to. */
  failed: readonly string[];
}

const targets = createStore<SettingsTargets>({ known: null, failed: [] });
let isAsked = false;

/** Asks the host once. A page whose buttons depend on the answer asks ahead of them. */
export async function loadSettingsTargets(): Promise<void> {
  if (isAsked) return;
  isAsked = true;
  const ask = globalThis.desktopBridge?.getSystemSettingsTargets;
  const known = ask ? await ask().catch(() => []) : 'all';
  targets.setState({ ...targets.getState(), known });
}

/** Gives whether it opened. One that did not is offered no more. */
export async function openSystemSettingsTarget(target: string): Promise<boolean> {
  const opened = await globalThis.desktopBridge?.openSystemSettings?.(target).catch(() => false);
  const { known, failed } = targets.getState();
  if (!opened) targets.setState({ known, failed: [...failed, target] });
  return opened === true;
}

export interface SystemSettingsTarget {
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
