/** Calculates the score of a security check. */
import { checkWeight } from './checks.ts';
import type { SecurityCheckResult } from './report.ts';

type Judged = Pick<SecurityCheckResult, 'id' | 'status' | 'credit'>;

const STATUS_CREDITS = { passed: 1, advisory: 0.6, warning: 0, info: 0, unavailable: 0 };
const SCORED_STATUSES: readonly string[] = ['passed', 'advisory', 'warning'];

/** From 0 to 1. */
const checkCredit = ({ status, credit }: Judged): number =>
  Number.isFinite(credit) ? Math.min(1, Math.max(0, Number(credit))) : STATUS_CREDITS[status];

const countsTowardScore = ({ id, status }: Judged): boolean => checkWeight(id) > 0 && SCORED_STATUSES.includes(status);

export const isPartialPass = (result: Judged): boolean => result.status === 'passed' && checkCredit(result) < 1;

/** From 0 to 100. Checks without a verdict are ignored. */
export function securityScore(results: readonly Judged[]): number {
  const scored = results.filter(countsTowardScore);
  const weights = scored.reduce((sum, { id }) => sum + checkWeight(id), 0);
  const earned = scored.reduce((sum, result) => sum + checkWeight(result.id) * checkCredit(result), 0);
  return weights > 0 ? Math.round((earned / weights) * 100) : 0;
}

interface ScoreCounts {
  passed: number;
  scoredCount: number;
  warnings: number;
}

export function scoreCounts(results: readonly Judged[]): ScoreCounts {
  const scored = results.filter(countsTowardScore);
  const having = (status: string) => scored.filter((result) => result.status === status).length;
  return { passed: having('passed'), scoredCount: scored.length, warnings: having('warning') };
}

export type ScoreGrade = 'good' | 'fair' | 'atRisk';

export function scoreGrade(score: number): ScoreGrade {
  if (score >= 80) return 'good';
  return score >= 50 ? 'fair' : 'atRisk';
}
