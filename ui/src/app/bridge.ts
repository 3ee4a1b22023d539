import { BRIDGE_ARRIVAL } from '../../../contract/desktop.ts';
import type { DesktopBridge } from '../../../contract/index.ts';

declare global {
  /** Absent in an ordinary browser, and in the windows that show outside pages. */
  var desktopBridge: Partial<DesktopBridge> | undefined;
}

/** The browser opens the client's first page by itself, while the host is still on its way to it. */
export async function bridgeArrival(): Promise<void> {
  if (!globalThis.desktopBridge)
    await new Promise((resolve) => addEventListener(BRIDGE_ARRIVAL, resolve, { once: true }));
}

/** A member of the page bridge, ready to call; without it, an error with the caller's own words. */
export function bridgeFunction<M extends keyof DesktopBridge>(member: M, unavailable: string): DesktopBridge[M] {
  const found = globalThis.desktopBridge?.[member];
  if (typeof found !== 'function') throw new Error(unavailable);
  return found as DesktopBridge[M];
}
