/** One run of the backend's checks, at a pace that can be followed. */
import type { SecurityRunContext } from '../../../../contract/endpoints/securityCheck.ts';
import { type Clock, delay, within } from '../clock.ts';
import { PATIENCE_MS } from '../patience.ts';
import { fetchEndpointResult } from '../requests.ts';
import { type CheckId, MALWARE_CHECK_ID, RUN_CHECK_IDS } from './checks.ts';
import { normalizeCheckResult, notCheckedResult, type RunProgress, type SecurityCheckResult } from './report.ts';
import { unknownContext } from './runContext.ts';

const RUN_START_DELAY_MS = 500;
const RUN_CONTEXT_WAIT_MS = 3500;
const CHECK_STEP_MIN_MS = 450;
const CHECK_STEP_PAUSE_MS = 100;
const POSTURE_POLL_MIN_MS = 250;
const POSTURE_POLL_FAILURE_LIMIT = 8;
/** A job that brings nothing new for so long will bring nothing more. */
const POSTURE_QUIET_LIMIT_MS = 45_000;

interface CheckRun {
  clock: Clock;
  corvaneConnected: boolean;
  buildContext(corvaneConnected: boolean): Promise<SecurityRunContext>;
  onProgress(progress: RunProgress): void;
}

/** The results in the order of the checks. Throws when the backend has none to give. */
export async function runBackendChecks(run: CheckRun): Promise<SecurityCheckResult[]> {
  const { clock, corvaneConnected, buildContext, onProgress } = run;
  const context = buildContext(corvaneConnected);
  await delay(RUN_START_DELAY_MS, clock);
  const json = await within(RUN_CONTEXT_WAIT_MS, context, unknownContext(corvaneConnected), clock);
  const resultOf = pollResults(await startJob(json, clock), clock);

  const finished: SecurityCheckResult[] = [];
  for (const id of RUN_CHECK_IDS) {
    onProgress({ finished: [...finished], current: id });
    const [result] = await Promise.all([resultOf(id), delay(CHECK_STEP_MIN_MS, clock)]);
    finished.push(result);
    onProgress({ finished: [...finished], current: null });
    await delay(CHECK_STEP_PAUSE_MS, clock);
  }
  return finished;
}

async function startJob(json: SecurityRunContext, clock: Clock): Promise<string> {
  const started = fetchEndpointResult('POST /posture/run', { json });
  const { ok, error, jobId } = await within(PATIENCE_MS, started, { ok: false, error: '', jobId: '' }, clock);
  // A check that runs already is as good as a new one.
  if (!jobId || (ok !== true && error !== 'already_running')) throw new Error(`No check was started: ${error}`);
  return String(jobId);
}

/** Follows a job, and gives each check's result once it is there, or will not come any more. */
function pollResults(jobId: string, clock: Clock): (id: CheckId) => Promise<SecurityCheckResult> {
  const results = new Map<CheckId, SecurityCheckResult>();
  let isRunning = true;
  let lastPoll = Number.NEGATIVE_INFINITY;
  let failures = 0;

  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = () => {
      isRunning = false;
      resolve();
    };
  });
  // By a timer: it stands still while the computer sleeps, as the job does.
  let stopWaiting = () => {};
  const waitForNews = () => {
    stopWaiting();
    stopWaiting = clock.after(POSTURE_QUIET_LIMIT_MS, end);
  };
  waitForNews();

  async function poll() {
    const { ok, state, finished } = await fetchEndpointResult('GET /posture/status', { query: { id: jobId } });
    if (ok !== true && !state) {
      failures += 1;
      if (failures >= POSTURE_POLL_FAILURE_LIMIT) end();
      return;
    }
    failures = 0;
    for (const sent of Array.isArray(finished) ? finished : []) {
      const result = normalizeCheckResult(sent);
      if (!result || result.id === MALWARE_CHECK_ID || results.has(result.id)) continue;
      results.set(result.id, result);
      waitForNews();
    }
    if (state === 'done' || state === 'error') end();
  }

  return async (id) => {
    while (isRunning && !results.has(id)) {
      await delay(Math.max(0, lastPoll + POSTURE_POLL_MIN_MS - clock.now()), clock);
      lastPoll = clock.now();
      // A backend that fell silent would keep a single poll waiting for minutes.
      await Promise.race([poll(), ended]);
    }
    if (results.size === 0) throw new Error('The check came to no result.');
    return results.get(id) ?? notCheckedResult(id);
  };
}
