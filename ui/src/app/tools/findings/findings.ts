/** Findings of the security tools, and how serious they are. */
import type { TextKey } from '../../i18n.ts';
import type { FindingIconId } from './findingIcon.ts';

/** From the least to the most serious. */
const CONCERNS = ['reassuring', 'info', 'notice', 'warning', 'danger'] as const;
export type Concern = (typeof CONCERNS)[number];

/** The result of a rule. */
export interface LinkFinding {
  /** The name of the rule. A report contains at most one finding for each rule. */
  id: string;
  concern: Concern;
  icon: FindingIconId;
  titleKey: TextKey;
  detailKey: TextKey;
  /** The values in the two texts. */
  args: Record<string, string | number>;
}

export function makeFinding(
  id: string,
  concern: Concern,
  icon: FindingIconId,
  titleKey: TextKey,
  detailKey: TextKey,
  args: LinkFinding['args'] = {},
): LinkFinding {
  return { id, concern, icon, titleKey, detailKey, args };
}

/** Returns 0 to 4, or -1 for anything else. */
export const concernRank = (concern: unknown): number => CONCERNS.indexOf(concern as Concern);

export function highestConcern(...concerns: readonly unknown[]): Concern {
  const highest = Math.max(-1, ...concerns.map(concernRank));
  return CONCERNS[highest] ?? 'info';
}

/** Reassuring findings are shown before plain information, although their rank is lower. */
const SHOWN_FIRST: readonly Concern[] = ['danger', 'warning', 'notice', 'reassuring', 'info'];

export function sortFindings(findings: readonly LinkFinding[]): LinkFinding[] {
  return SHOWN_FIRST.flatMap((concern) => findings.filter((finding) => finding.concern === concern));
}
