/** Pages of the desktop's own settings that the host can open. */
import { useEffect } from 'react';
import { createStore, useStore } from '../store.ts';

/** Null until the host has said which there are. One that failed to open is taken off the list. */
const targets = createStore<readonly string[] | null>(null);
let isAsked = false;

async function askOnce(): Promise<void> {
  if (isAsked) return;
  isAsked = true;
  targets.setState((await globalThis.desktopBridge?.getSystemSettingsTargets?.().catch(() => [])) ?? []);
}

export interface SystemSettingsTarget {
  available: boolean;
  /** Gives whether it opened. */
  open(): Promise<boolean>;
}

export function useSystemSettingsTarget(target: string): SystemSettingsTarget {
  useEffect(() => void askOnce(), []);
  const available = useStore(targets)?.includes(target) ?? false;
  return {
    available,
    async open() {
      const opened = await globalThis.desktopBridge?.openSystemSettings?.(target).catch(() => false);
      if (!opened) targets.setState((targets.getState() ?? []).filter((other) => other !== target));
      return opened === true;
    },
  };
}
