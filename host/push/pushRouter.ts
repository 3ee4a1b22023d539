import { parsePipePayload } from '../../contract/index.ts';
import { recordOf } from '../fields.ts';
import type { Services } from '../services.ts';
import type { PushSockets } from './pushSockets.ts';
import { type PushActions, routeStatusMessage, updateReport } from './statusRoutes.ts';

/** Routes the backend's pushes to the pages and to the host's controllers. */
export function createPushRouter(
  { broadcastToRenderer, log }: Pick<Services, 'broadcastToRenderer' | 'log'>,
  { createSocketServer }: PushSockets,
  actions: PushActions,
) {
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
        else (actions[step.act] as (...args: unknown[]) => void)(...step.args);
      }
    });
  }

  return { startDataSocketServer, startVpnStatusSocketServer };
}

const parseMessage = (line: string) => recordOf(parsePipePayload(line));
