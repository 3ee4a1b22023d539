import { BRIDGE_ARRIVAL } from '../../../contract/desktop.ts';
import type { DesktopBridge } from '../../../contract/index.ts';

declare global {
  /** Missing in an ordinary browser, and in windows that show web sites. */
  var desktopBridge: Partial<DesktopBridge> | undefined;
}

/** The browser loads the first page before the host can add the bridge. */
export async function bridgeArrival(): Promise<void> {
  if (!globalThis.desktopBridge)
    await new Promise((resolve) => addEventListener(BRIDGE_ARRIVAL, resolve, { once: true }));
}

/** Returns a function of the bridge, or throws the given error if it is missing. */
export function bridgeFunction<M extends keyof DesktopBridge>(member: M, unavailable: string): DesktopBridge[M] {
  const found = globalThis.desktopBridge?.[member];
  if (typeof found !== 'function') throw new Error(unavailable);
  return found as DesktopBridge[M];
}
