import type { PcScanCalls } from '../../contract/endpoints/pcScan.ts';
import type { Routes, Scene } from './feature.ts';

interface LastScan {
  finishedAt: string;
  filesScanned: number;
  findingsCount: number;
}

const TWO_DAYS = 2 * 86_400_000;

export const stored = (now: number): { last: LastScan | null } => ({
  last: { finishedAt: new Date(now - TWO_DAYS).toISOString(), filesScanned: 48_213, findingsCount: 0 },
});

export const scenes = {
  noAccount: { store: () => ({ pcScan: { last: null } }) },
} satisfies Record<string, Scene>;

export const routes: Routes<PcScanCalls> = {
  'GET /widgets/pc-scan/status': ({ store }) => ({ state: 'idle', mode: 'quick', ...store.pcScan.last }),
};
