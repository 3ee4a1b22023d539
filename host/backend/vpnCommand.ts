import type { EndpointRequest, VpnShellState } from '../../contract/index.ts';
import { recordOf } from '../fields.ts';

/** The state that the tray shows during a request that connects or disconnects the tunnel; null for other requests. */
export function optimisticVpnState({ path, json }: Partial<EndpointRequest>): VpnShellState | null {
  if (path === '/disconnect_force') return 'disconnected';
  if (path !== '/command_vpn') return null;
  const command = String(recordOf(json)?.action ?? '')
    .trim()
    .toLowerCase();
  if (command === 'connect') return 'connecting';
  return command === 'disconnect' ? 'disconnected' : null;
}
