import type { AppFeatureOverrides, DesktopBridge } from '../../../contract/index.ts';
import { createStore, useStore } from './store.ts';

/** The default of this build. The settings of the computer can override it. */
const REQUIRES_ACCOUNT_BY_DEFAULT = true;

export interface AppFeatures {
  /** The host has answered or failed. */
  loaded: boolean;
  requiresAccount: boolean;
  /** Whether the backend has stored an active account, or null if unknown. */
  accountOnDisk: boolean | null;
}

export function readAppFeatures(reply?: Partial<AppFeatureOverrides> | null): Omit<AppFeatures, 'loaded'> {
  const { requireAccount, accountOnDisk } = reply ?? {};
  return {
    requiresAccount: typeof requireAccount === 'boolean' ? requireAccount : REQUIRES_ACCOUNT_BY_DEFAULT,
    accountOnDisk: typeof accountOnDisk === 'boolean' ? accountOnDisk : null,
  };
}

export const appFeatures = createStore<AppFeatures>({ loaded: false, ...readAppFeatures() });
export const useAppFeatures = (): AppFeatures => useStore(appFeatures);

let loading: Promise<AppFeatures> | null = null;

/** Asks the host once per page. Never rejects. */
export function loadAppFeatures(
  bridge: Partial<DesktopBridge> | undefined = globalThis.desktopBridge,
): Promise<AppFeatures> {
  loading ??= (async () => {
    const reply = await bridge?.getAppFeatures?.().catch(() => null);
    appFeatures.setState({ loaded: true, ...readAppFeatures(reply) });
    return appFeatures.getState();
  })();
  return loading;
}
