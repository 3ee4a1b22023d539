import type { PushPayloads } from '../../contract/index.ts';
import type { BridgeHost } from '../../platform/types.ts';

type VpnStatus = PushPayloads['vpn-status'];

/** Pushes that tell how things stand: a page that is busy meanwhile needs only the last word. */
export const outdatedPushes: BridgeHost['outdates'] = {
  'vpn-traffic': () => true,
  users_update: () => true,
  'qkd-progress': (newer, older) => newer.role === older.role,
  'vpn-live-logs': (newer, older) => newer.contextKey === older.contextKey,
  'vpn-status': outdatesStatus,
};

/** Questions about files are no states. The reason why the tunnel ended outlasts the plain news that it did. */
function outdatesStatus(newer: VpnStatus, older: VpnStatus): boolean {
  if (!('state' in newer) || !('state' in older)) return false;
  const tellsWhy = older.abort || older.reason !== '';
  return !tellsWhy || newer.abort || newer.state !== 'disconnected';
}
