import type { AppFeatureOverrides, DesktopBridge } from '../../../contract/index.ts';
import { createStore, useStore } from './store.ts';

/** What this build asks for; a computer's own settings override it. */
export const REQUIRES_ACCOUNT_BY_DEFAULT = true;

export interface AppFeatures {
  /** The host has answered, or failed to. */
  loaded: boolean;
  requiresAccount: boolean;
  /** Whether the backend's store holds an active account; null when unknown. */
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

/** Asks the host once in the page's life. Never fails. */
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
