import type { EndpointRequest, EndpointResponse, VpnShellState } from '../../contract/index.ts';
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

export function endpointFailed({ status, error }: Partial<EndpointResponse>): boolean {
  return Number(status) >= 400 || Boolean(error);
}
