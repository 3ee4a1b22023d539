import type { ConnectionStateEvent, ConnectionTone } from '../../contract/index.ts';
import { textOf } from '../fields.ts';
import type { PageHandlers, Services } from '../services.ts';

/** Forwards the state of the VPN connection from the main window's page to the tool windows. */
export function createConnectionRelay({ broadcastToRenderer }: Services) {
  let rendererConnectionState: ConnectionTone = 'disconnected';
  const event = (): ConnectionStateEvent => ({ state: rendererConnectionState, ts: Date.now() });

  return {
    get isConnected(): boolean {
      return rendererConnectionState === 'connected';
    },
    handlers: {
      messages: {
        'report-connection-state': (_from, tone) => {
          const next = toConnectionTone(tone);
          if (next === rendererConnectionState) return;
          rendererConnectionState = next;
          broadcastToRenderer('connection-state-changed', event());
        },
        'request-connection-state': (from) => {
          if (!from.destroyed) from.send('connection-state-changed', event());
        },
      },
    } satisfies PageHandlers,
  };
}

function toConnectionTone(reported: unknown): ConnectionTone {
  const tone = textOf(reported).trim().toLowerCase();
  return tone === 'connected' || tone === 'connecting' ? tone : 'disconnected';
}
