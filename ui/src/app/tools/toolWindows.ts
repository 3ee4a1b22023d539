/** The windows of pinned tools, which the host manages. */
import type { ToolWindowState } from '../../../../contract/index.ts';
import { bridgeFunction } from '../bridge.ts';

/** Opens the tool in a window of its own and pins it. */
export const requestOpenWidget = async (toolId: string): Promise<boolean> =>
  bridgeFunction('openWidget', 'Widget window bridge is unavailable.')(toolId);

export const requestRemoveWidget = async (toolId: string): Promise<boolean> =>
  (await globalThis.desktopBridge?.removeWidget?.(toolId)) ?? false;

export const getWidgetWindowState = async (): Promise<Partial<ToolWindowState>> =>
  (await globalThis.desktopBridge?.getWidgetState?.()) ?? {};

/** Minimises this tool window. The tool stays pinned. */
export const minimizeWidgetWindow = async (): Promise<boolean> =>
  (await globalThis.desktopBridge?.minimizeWidget?.()) ?? false;
