/** What the security check makes of its results. */
export type CheckStatus = 'passed' | 'advisory' | 'warning' | 'info' | 'unavailable';

export interface SecurityCheckResult {
  id: string;
  status: CheckStatus;
  /** Takes the place of what the status is worth, from 0 to 1. */
  credit?: number;
}

/** How much a check counts; every other check only informs. */
const CHECK_WEIGHTS: Record<string, number> = {
  diskEncryption: 20,
  osVersion: 22,
  autoUpdates: 6,
  firewall: 8,
  lsm: 7,
  bootIntegrity: 5,
  login: 8,
  screenLock: 8,
  proxy: 4,
  wifi: 4,
  sharing: 8,
};
const STATUS_CREDITS: Partial<Record<CheckStatus, number>> = { passed: 1, advisory: 0.6, warning: 0 };

/** From 0 to 100; checks without a verdict are left out of it. */
export function securityScore(results: readonly SecurityCheckResult[]): number {
  let weights = 0;
  let earned = 0;
  for (const { id, status, credit } of results) {
    const weight = CHECK_WEIGHTS[id] ?? 0;
    const worth = STATUS_CREDITS[status];
    if (worth === undefined) continue;
    weights += weight;
    earned += weight * Math.min(1, Math.max(0, credit ?? worth));
  }
  return weights > 0 ? Math.round((earned / weights) * 100) : 0;
}

export type ScoreGrade = 'good' | 'fair' | 'atRisk';

export function scoreGrade(score: number): ScoreGrade {
  if (score >= 80) return 'good';
  return score >= 50 ? 'fair' : 'atRisk';
}
