/** What the protection tools say of this computer. Each call throws words fit to show. */
import { fetchEndpointRecord } from '../requests.ts';

export const REALTIME_PROTECTION_FEATURE = 'realtime-protection';

export interface ProtectionRulesState {
  /** There is an account for whose sake this computer is protected. */
  enrolled: boolean;
  features: { id: string; enabled: boolean }[];
}

export interface ProtectionStats {
  /** Threats stopped. */
  total: number;
  /** A date, or empty. */
  since: string;
}

export interface PcScanStatus {
  /** `running` while a scan runs. */
  state: string;
  /** A date, or empty before the first scan. */
  finishedAt: string;
}

export async function fetchProtectionCategories(): Promise<ProtectionRulesState> {
  const { enrolled, features } = await fetchEndpointRecord('GET /widgets/protection-rules/categories');
  return { enrolled: enrolled !== false, features: Array.isArray(features) ? features : [] };
}

export async function fetchProtectionStats(): Promise<ProtectionStats> {
  const { total, since } = await fetchEndpointRecord('GET /widgets/protection-rules/stats');
  return { total: Number(total) || 0, since: String(since ?? '') };
}

export async function fetchPcScanStatus(): Promise<PcScanStatus> {
  const { state, finishedAt } = await fetchEndpointRecord('GET /widgets/pc-scan/status');
  return { state: String(state || 'idle'), finishedAt: String(finishedAt ?? '') };
}
