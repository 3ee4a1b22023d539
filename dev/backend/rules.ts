import type { Scene } from './feature.ts';

/** A test's or a demonstration's own word on how requests are met. */
export interface Rule {
  /** A path, an action such as START_AUTH, or "*" for everything. */
  on: string;
  /** How often the rule holds. Default: until the scene changes. */
  times?: number;
  /** Milliseconds to wait first. */
  delay?: number;
  /** In place of the simulation's own answer. One that crashes late has done what was asked, but tells nobody. */
  reply?: 'silence' | 'crash' | 'late-crash' | { status?: number; body: unknown };
}

/** The newest rule that holds for what is asked; its count goes down. */
export function takeRule(rules: Rule[], asked: string): Rule | undefined {
  const rule = rules.findLast(({ on, times }) => (on === asked || on === '*') && times !== 0);
  if (rule?.times) rule.times -= 1;
  return rule;
}

export const scenes = {
  /** Every answer takes its time. */
  slow: { rules: [{ on: '*', delay: 4000 }] },
  silent: { rules: [{ on: '*', reply: 'silence' }] },
  crashing: { rules: [{ on: '*', reply: 'crash' }] },
  /** The backend runs, but nothing behind it can be reached. */
  failing: { rules: [{ on: '*', reply: { status: 503, body: { error: 'The company server cannot be reached.' } } }] },
} satisfies Record<string, Scene>;
