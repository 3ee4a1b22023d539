/** What the checks of the security tools found, and how much it matters. */
import type { TextKey } from '../../i18n.ts';
import type { FindingIconId } from './findingIcon.ts';

/** From the best news to the worst. */
const CONCERNS = ['reassuring', 'info', 'notice', 'warning', 'danger'] as const;
export type Concern = (typeof CONCERNS)[number];

/** One rule that fired. */
export interface LinkFinding {
  /** The rule's name; a report holds each at most once. */
  id: string;
  concern: Concern;
  icon: FindingIconId;
  titleKey: TextKey;
  detailKey: TextKey;
  /** What the two texts name. */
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

/** 0 to 4, or -1 for anything that is no concern. */
export const concernRank = (concern: unknown): number => CONCERNS.indexOf(concern as Concern);

export function highestConcern(...concerns: readonly unknown[]): Concern {
  const highest = Math.max(-1, ...concerns.map(concernRank));
  return CONCERNS[highest] ?? 'info';
}

/** Good news stands before plain information, though it ranks below it. */
const SHOWN_FIRST: readonly Concern[] = ['danger', 'warning', 'notice', 'reassuring', 'info'];

export function sortFindings(findings: readonly LinkFinding[]): LinkFinding[] {
  return SHOWN_FIRST.flatMap((concern) => findings.filter((finding) => finding.concern === concern));
}
