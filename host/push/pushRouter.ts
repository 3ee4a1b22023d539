import { parsePipePayload } from '../../contract/index.ts';
import { recordOf } from '../fields.ts';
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

/** The controllers that act on pushes. Without a feature, its pushes still reach the pages. */
export interface PushReceivers extends Partial<Pick<PushActions, FeatureAction>> {
  mainWindow: Pick<MainWindow, 'window' | 'showLinkInspectorFor' | 'showToolFor'>;
  tray: Pick<PushActions, 'updateVpnShellState'>;
  showNativeNotification: ShowNativeNotification;
}

/** Routes the backend's pushes to the pages and to the host's controllers. */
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

  /** Receives update progress and sign-in results. */
  function startDataSocketServer(): Promise<void> {
    return createSocketServer('vxrnetworks', (line) => {
      const message = parseMessage(line);
      if (!message) return;
      const update = updateReport(message, 'vxrnetworks', Date.now());
      if (update) return broadcastToRenderer('update-download-event', update);
      // Logs only the field names, because the values of a sign-in result are personal data.
      log.devLog('Data socket payload:', Object.keys(message));
      broadcastToRenderer('ad-auth-result', message);
    });
  }

  /** Receives the tunnel's state and all other pushes. */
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

const parseMessage = (line: string) => recordOf(parsePipePayload(line));
