import type { EndpointRequest, VpnShellState } from '../../contract/index.ts';
import { recordOf } from '../fields.ts';

/** What the tray shows while a request is under way that will move the tunnel; null when it won't. */
export function optimisticVpnState({ path, json }: Partial<EndpointRequest>): VpnShellState | null {
  if (path === '/disconnect_force') return 'disconnected';
  if (path !== '/command_vpn') return null;
  const command = String(recordOf(json)?.action ?? '')
    .trim()
    .toLowerCase();
  if (command === 'connect') return 'connecting';
  return command === 'disconnect' ? 'disconnected' : null;
}
