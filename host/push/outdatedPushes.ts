import type { PushPayloads } from '../../contract/index.ts';
import type { BridgeHost } from '../../platform/types.ts';

type VpnStatus = PushPayloads['vpn-status'];

/** Pushes that report a current state. A page that falls behind only needs the latest one. */
export const outdatedPushes: BridgeHost['outdates'] = {
  'vpn-traffic': () => true,
  users_update: () => true,
  'qkd-progress': (newer, older) => newer.role === older.role,
  'vpn-live-logs': (newer, older) => newer.contextKey === older.contextKey,
  'vpn-status': outdatesStatus,
};

/**
 * Questions about files are never outdated. A report with the reason for a disconnect is not replaced by one without.
 */
function outdatesStatus(newer: VpnStatus, older: VpnStatus): boolean {
  if (!('state' in newer) || !('state' in older)) return false;
  const tellsWhy = older.abort || older.reason !== '';
  return !tellsWhy || newer.abort || newer.state !== 'disconnected';
}
