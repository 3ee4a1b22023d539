import type { BackendJobReply, JobOutcome } from '../../contract/endpoints/protectionService.ts';
import type { Rule } from './rules.ts';
import type { World } from './world.ts';

/** How the prompt for the administrator's approval is answered. */
export type Approval = 'granted' | 'refused' | 'unanswered';

const WORK_MS = 700;
const APPROVAL_MS = 1500;

/** What the protection service is at work on, and what has become of the rest. */
export const running = (): { outcomes: (JobOutcome | null)[]; approval: Approval } => ({
  outcomes: [],
  approval: 'granted',
});

export const control = ({ running: { jobs } }: World) => ({
  /** How changes that need the administrator's approval fare from now on. */
  approve: (approval: Approval) => {
    jobs.approval = approval;
  },
});

/** Does the work after a while; it gives the code of what went wrong. */
export function startJob(
  { clock, running: { jobs } }: World,
  work: () => string | undefined,
  { needsApproval = false } = {},
): BackendJobReply {
  const number = jobs.outcomes.push(null) - 1;
  const { approval } = jobs;
  const end = () => {
    const error = needsApproval && approval === 'refused' ? 'user_cancelled' : work();
    jobs.outcomes[number] = error ? { ok: false, error } : { ok: true };
  };
  if (!needsApproval || approval !== 'unanswered') clock.after(needsApproval ? APPROVAL_MS : WORK_MS, end);
  return { pending: true, jobId: String(number) };
}

export function followJob({ running: { jobs } }: World, id: string): BackendJobReply {
  const outcome = jobs.outcomes[Number(id)];
  // It was begun before the backend ended and was started anew.
  if (outcome === undefined) return { ok: false, error: 'empty_reply' };
  return outcome ? { pending: false, result: outcome } : { pending: true, jobId: id };
}

/** For a scene in which the protection service does not run, and says so. */
export function serviceStopped(tool: 'pc-scan' | 'protection-rules', calls: string[]): Rule[] {
  const reply = { status: 503, body: { error: 'service_unavailable' } };
  return calls.map((call) => ({ on: `/widgets/${tool}/${call}`, reply }));
}
