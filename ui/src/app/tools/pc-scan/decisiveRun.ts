import type { PcScanRun } from '../../../../../contract/endpoints/pcScan.ts';
import type { SentEntry } from '../protectionService.ts';

type Run = SentEntry<PcScanRun>;

/** A cancelled run may not have checked anything. */
export const isCompleted = ({ state }: Run): boolean => (state || 'done') === 'done';

/**
 * The run that shows how this computer is doing, out of a list with the newest first: one with findings that the user
 * still has to decide on, or else the last completed one.
 */
export const decisiveRun = (runs: readonly Run[]): Run | undefined =>
  runs.find(({ findingsCount }) => Number(findingsCount) > 0) ?? runs.find(isCompleted);
