import type { Scene } from './feature.ts';

/** Overrides how requests are answered, for tests and demonstrations. */
export interface Rule {
  /** A path, an action such as START_AUTH, or "*" for everything. */
  on: string;
  /** How many requests the rule applies to. Default: all, until the scene changes. */
  times?: number;
  /** A delay before the answer, in milliseconds. */
  delay?: number;
  /** Replaces the simulation's answer. With "late-crash", the backend handles the request before it crashes. */
  reply?: 'silence' | 'crash' | 'late-crash' | { status?: number; body: unknown };
}

/** Finds the newest rule for a request, and counts the use. */
export function takeRule(rules: Rule[], asked: string): Rule | undefined {
  const rule = rules.findLast(({ on, times }) => (on === asked || on === '*') && times !== 0);
  if (rule?.times) rule.times -= 1;
  return rule;
}

export const scenes = {
  /** Every answer is slow. */
  slow: { rules: [{ on: '*', delay: 4000 }] },
  silent: { rules: [{ on: '*', reply: 'silence' }] },
  crashing: { rules: [{ on: '*', reply: 'crash' }] },
  /** The backend is running, but cannot reach the company's server. */
  failing: { rules: [{ on: '*', reply: { status: 503, body: { error: 'The company server cannot be reached.' } } }] },
} satisfies Record<string, Scene>;
