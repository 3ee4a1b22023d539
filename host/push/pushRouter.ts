import { type BackendRecord, parsePipePayload } from '../../contract/index.ts';
import type { ShowNativeNotification } from '../nativeNotification.ts';
import type { Services } from '../services.ts';
import type { MainWindow } from '../windows/mainWindow.ts';
import type { PushSockets } from './pushSockets.ts';
import { type PushActions, routeStatusMessage, updateReport } from './statusRoutes.ts';

type FeatureAction =
  | 'receiveZivraPolicy'
  | 'zivraLinkLost'
  | 'startOScreenCapture'
  | 'stopOScreenCapture'
  | 'handleRdpSessionEvent'
  | 'rememberRosterNames';

/** What the router leads to. A feature that is not there misses its pushes; the pages get theirs all the same. */
export interface PushReceivers extends Partial<Pick<PushActions, FeatureAction>> {
  mainWindow: Pick<MainWindow, 'window' | 'showLinkInspectorFor' | 'showToolFor'>;
  tray: Pick<PushActions, 'updateVpnShellState'>;
  showNativeNotification: ShowNativeNotification;
}

/** Leads what the backend pushes to the pages and to the host's own controllers. */
export function createPushRouter(
  { broadcastToRenderer, log }: Pick<Services, 'broadcastToRenderer' | 'log'>,
  { createSocketServer }: PushSockets,
  { mainWindow, tray, showNativeNotification, ...features }: PushReceivers,
) {
  const actions: Partial<PushActions> = {
    ...features,
    showNativeNotification,
    updateVpnShellState: tray.updateVpnShellState,
    showLinkInspectorFor: mainWindow.showLinkInspectorFor,
    showToolFor: mainWindow.showToolFor,
    reloadMainWindow: () => mainWindow.window?.reload(),
  };

  /** Update progress and sign-in results. */
  function startDataSocketServer(): Promise<void> {
    return createSocketServer('vxrnetworks', (line) => {
      const message = parseMessage(line);
      if (!message) return;
      const update = updateReport(message, 'vxrnetworks', Date.now());
      if (update) return broadcastToRenderer('update-download-event', update);
      // The values of a sign-in result are the user's own.
      log.devLog('Data socket payload:', Object.keys(message));
      broadcastToRenderer('ad-auth-result', message);
    });
  }

  /** The tunnel's state and every other push. */
  function startVpnStatusSocketServer(): Promise<void> {
    return createSocketServer('vxrnetworksvpnstatus', (line) => {
      const message = parseMessage(line);
      if (!message) return;
      for (const step of routeStatusMessage(message, Date.now())) {
        if ('send' in step) broadcastToRenderer(step.send, step.payload);
        else (actions[step.act] as ((...args: unknown[]) => void) | undefined)?.(...step.args);
      }
    });
  }

  return { startDataSocketServer, startVpnStatusSocketServer };
}

function parseMessage(line: string): BackendRecord | null {
  const value = parsePipePayload(line);
  return typeof value === 'object' ? (value as BackendRecord | null) : null;
}
