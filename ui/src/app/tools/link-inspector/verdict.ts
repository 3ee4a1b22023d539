/** The verdict on a link, based on the checks that have finished so far. */
import { type Concern, concernRank, highestConcern, type LinkFinding } from '../findings/findings.ts';
import type { VerdictTone } from '../findings/LinkVerdictBanner.tsx';
import { linkFinding } from './engine/linkFinding.ts';
import type { LinkInspection } from './inspection.ts';
import { isOfficialSite, modelScoreFinding } from './model/modelScore.ts';

export const LINK_VERDICT_STYLES = {
  danger: { tone: 'danger', key: 'danger' },
  warning: { tone: 'warning', key: 'warning' },
  notice: { tone: 'notice', key: 'notice' },
  reassuring: { tone: 'reassuring', key: 'clear' },
  info: { tone: 'reassuring', key: 'clear' },
} as const satisfies Record<Concern, { tone: VerdictTone; key: string }>;

interface LinkVerdict {
  verdict: Concern;
  /** Whether the verdict may still become worse, because checks are running. */
  isChecking: boolean;
  findings: LinkFinding[];
}

export function judgeInspection(inspection: LinkInspection): LinkVerdict {
  const { report, finalReport, lookUp, isScoring } = inspection;
  const missing = lookUp === 'missing' ? siteMissingFinding(inspection) : null;
  const model = modelFinding(inspection);
  const isModelWorried = concernRank(model?.concern) >= concernRank('notice');
  const known = highestConcern('info', report?.verdict, finalReport?.verdict);
  return {
    verdict: highestConcern(known, missing?.concern, model?.concern),
    isChecking: (lookUp === 'checking' || isScoring) && concernRank(known) < concernRank('warning'),
    findings: [missing, isModelWorried && model, ...(report?.findings ?? []), !isModelWorried && model].filter(
      (finding) => finding !== null && finding !== false,
    ),
  };
}

function siteMissingFinding({ report }: LinkInspection): LinkFinding {
  const site = report?.host ?? '';
  return linkFinding('siteMissing', 'warning', 'folder-search', { args: { site } });
}

function modelFinding({ report, score }: LinkInspection): LinkFinding | null {
  if (score !== null) return modelScoreFinding(score);
  const isSkipped = report?.isWeb && report.host && isOfficialSite(report);
  return isSkipped ? linkFinding('modelSkipped', 'info', 'brain') : null;
}

/** Whether the user has to confirm that the link should be opened. */
export const isRisky = (inspection: LinkInspection): boolean =>
  concernRank(judgeInspection(inspection).verdict) >= concernRank('warning');
