import type {
  PcScanFinding,
  PcScanFindingAction,
  PcScanMode,
  PcScanRun,
  PcScanSchedule,
} from '../../../../../contract/endpoints/pcScan.ts';
import { type Clock, delay } from '../../clock.ts';
import { DEFAULT_TOAST_DURATION_MS } from '../../kit/toast.ts';
import { createStore, type Readable } from '../../store.ts';
import { FailureNotice } from '../failureNotice.ts';
import { type ListPage, readListPage } from '../listPage.ts';
import type { SentEntry } from '../protectionService.ts';
import {
  applyPcScanFindingAction,
  cancelPcScan,
  deleteAllPcScanRuns,
  deletePcScanRun,
  fetchPcScanResults,
  fetchPcScanRuns,
  fetchPcScanSchedule,
  fetchPcScanStatus,
  type PcScanStatus,
  savePcScanSchedule,
  startPcScan,
} from './pcScanRequests.ts';

const PC_SCAN_STATUS_POLL_MS = 1500;

export type Run = SentEntry<PcScanRun>;
export type Finding = SentEntry<PcScanFinding>;

/** A run whose findings are shown. */
export interface OpenedRun {
  id: string;
  /** None until they have been read. */
  findings: ListPage<Finding> | null;
  /** The ids of findings on the page. */
  selection: ReadonlySet<string>;
  /** What was dealt with since the run was opened, by the finding's id. */
  handled: ReadonlyMap<string, { finding: Finding; action: PcScanFindingAction }>;
}

export interface PcScanState {
  /** None until it has been read; so are the schedule and the runs. */
  status: PcScanStatus | null;
  schedule: PcScanSchedule | null;
  runs: ListPage<Run> | null;
  /** The newest run that tells how the computer is doing; null when there is none. */
  latest?: Run | null;
  /** The type of the next check, once the user or the schedule has said it. */
  mode: PcScanMode | null;
  showsHistory: boolean;
  opened: OpenedRun | null;
  /** Asked for, and not yet seen to have happened. */
  isStarting: boolean;
  isCancelling: boolean;
  isSavingSchedule: boolean;
  /** What is being done to findings. */
  acting: PcScanFindingAction | null;
  /** What was done to them, for a moment. */
  acted: { action: PcScanFindingAction; count: number } | null;
}

/** A check that was broken off may have looked at nothing; only what it found counts. */
const isTelling = ({ state, findingsCount }: Run): boolean => state !== 'cancelled' || Boolean(findingsCount);

/** All that the tool's screen knows and does, for as long as it is open. */
export class PcScanController {
  readonly state: Readable<PcScanState>;
  readonly failures = new FailureNotice();

  #state = createStore<PcScanState>({
    status: null,
    schedule: null,
    runs: null,
    mode: null,
    showsHistory: false,
    opened: null,
    isStarting: false,
    isCancelling: false,
    isSavingSchedule: false,
    acting: null,
    acted: null,
  });
  #clock: Clock;
  #isWatched = false;
  /** Raised when an answer that is still on its way counts no more. */
  #rounds = { status: 0, runs: 0, findings: 0 };
  /** The run that this screen began: its findings are shown when it has ended. Empty when its id is not known. */
  #awaited: string | null = null;
  #forgetActed = () => {};

  constructor(clock: Clock) {
    this.#clock = clock;
    this.state = this.#state;
  }

  /** Reads how things stand, and follows a scan that runs, until the function that it returns is called. */
  watch = (): (() => void) => {
    this.#isWatched = true;
    void this.#follow(false);
    void this.showRuns();
    void this.#readSchedule();
    if (!this.#now.acting) void this.showFindings();
    return () => {
      this.#isWatched = false;
      this.#rounds.status += 1;
    };
  };

  choose = (mode: PcScanMode): void => this.#change({ mode });

  start = async (mode: PcScanMode): Promise<void> => {
    if (this.#now.isStarting) return;
    this.#change({ isStarting: true });
    this.failures.clear();
    // An answer from before would say that nothing runs.
    this.#rounds.status += 1;
    const started = await this.failures.attempt('start', () => startPcScan(mode));
    if (started) this.#awaited = String(started.runId || '');
    this.#change(started ? { opened: null } : { isStarting: false });
    // Without success too: one that was begun elsewhere may be what is in the way.
    await this.#follow(true);
  };

  cancel = async (): Promise<void> => {
    if (this.#now.isCancelling) return;
    this.#change({ isCancelling: true });
    this.failures.clear();
    const cancelled = await this.failures.attempt('cancel', cancelPcScan);
    if (!cancelled) this.#change({ isCancelling: false });
  };

  async #follow(hasNews: boolean): Promise<void> {
    if (!this.#isWatched) return;
    const round = ++this.#rounds.status;
    let hasFailed = false;
    for (let isFirst = true; ; isFirst = false) {
      const status: PcScanStatus | undefined = await this.failures.attempt('status', fetchPcScanStatus, hasFailed);
      if (round !== this.#rounds.status) return;
      hasFailed = !status;
      if (status) this.#change({ status, isStarting: false });
      if (status && status.state !== 'running') {
        this.#change({ isCancelling: false });
        if (!isFirst || hasNews) {
          void this.showRuns(0);
          void this.#readSchedule();
        }
        const { runId } = status;
        // It may be gone, together with a backend that ended.
        if (runId && (this.#awaited === runId || this.#awaited === '')) this.openRun(runId);
        this.#awaited = null;
        return;
      }
      await delay(PC_SCAN_STATUS_POLL_MS, this.#clock);
      if (round !== this.#rounds.status) return;
    }
  }

  // ---- Past runs ----

  /** Reads a page of them, or once more the one that is shown. */
  showRuns = async (page = this.#now.runs?.page ?? 0): Promise<void> => {
    const round = ++this.#rounds.runs;
    const runs = await this.failures.attempt('runs', () => readListPage(fetchPcScanRuns, page));
    if (!runs || round !== this.#rounds.runs) return;
    this.#change({ runs, ...(runs.page === 0 && { latest: runs.entries.find(isTelling) ?? null }) });
  };

  showHistory = (): void => this.#change({ showsHistory: true, opened: null });

  showSetUp = (): void => {
    this.#change({ showsHistory: false, opened: null });
    void this.showRuns(0);
  };

  /** Throws when the run is still there. */
  deleteRun = async (id: string): Promise<void> => {
    await deletePcScanRun(id);
    await this.showRuns();
  };

  deleteAllRuns = async (): Promise<void> => {
    await deleteAllPcScanRuns();
    await this.showRuns(0);
  };

  // ---- Findings ----

  openRun = (id: string): void => {
    this.#change({ opened: { id, findings: null, selection: new Set(), handled: new Map() } });
    void this.showFindings(0);
  };

  /** At first every finding is selected; later only those that were and are still there. */
  showFindings = async (page = this.#now.opened?.findings?.page ?? 0): Promise<void> => {
    const { opened } = this.#now;
    if (!opened) return;
    const round = ++this.#rounds.findings;
    const findings = await this.failures.attempt('findings', () =>
      readListPage((offset) => fetchPcScanResults(opened.id, offset), page),
    );
    if (!findings || round !== this.#rounds.findings) return;
    const ids = findings.entries.map(({ id = '' }) => id);
    this.#changeOpened(opened.id, ({ findings: before, selection }) => ({
      findings,
      selection: new Set(before ? ids.filter((id) => selection.has(id)) : ids),
    }));
  };

  toggle = (id: string): void => {
    const { opened } = this.#now;
    if (!opened) return;
    const selection = new Set(opened.selection);
    if (!selection.delete(id)) selection.add(id);
    this.#changeOpened(opened.id, () => ({ selection }));
  };

  /** One after the other: each may ask for the administrator's approval. */
  applyScanFindingAction = async (findings: Finding[], action: PcScanFindingAction): Promise<void> => {
    const { opened, acting } = this.#now;
    if (!opened || acting || findings.length === 0) return;
    this.#change({ acting: action });
    this.failures.clear();
    let count = 0;
    let failure: unknown;
    for (const finding of findings) {
      try {
        await applyPcScanFindingAction(finding.id ?? '', action, this.#clock);
        count += 1;
        this.#changeOpened(opened.id, (run) => settle(run, finding, action));
      } catch (error) {
        failure = error;
      }
    }
    if (count > 0) this.#tell({ action, count });
    if (failure) this.failures.add('finding', failure);
    await this.showFindings();
    await this.showRuns();
    this.#change({ acting: null });
  };

  #tell(acted: PcScanState['acted']): void {
    this.#forgetActed();
    this.#change({ acted });
    this.#forgetActed = this.#clock.after(DEFAULT_TOAST_DURATION_MS, () => this.#change({ acted: null }));
  }

  // ---- The schedule ----

  async #readSchedule(): Promise<void> {
    const schedule = await this.failures.attempt('schedule', fetchPcScanSchedule);
    if (!schedule || this.#now.isSavingSchedule) return;
    this.#change({ schedule, mode: this.#now.mode ?? schedule.mode });
  }

  changeSchedule = async (changes: Partial<PcScanSchedule>): Promise<void> => {
    const { schedule: before, isSavingSchedule } = this.#now;
    if (!before || isSavingSchedule) return;
    const wanted = { ...before, ...changes };
    this.#change({ schedule: wanted, isSavingSchedule: true });
    this.failures.clear();
    const schedule = await this.failures.attempt('schedule', () => savePcScanSchedule(wanted));
    this.#change({ schedule: schedule ?? before, isSavingSchedule: false });
  };

  get #now(): PcScanState {
    return this.#state.getState();
  }

  #change(changes: Partial<PcScanState>): void {
    this.#state.setState({ ...this.#now, ...changes });
  }

  /** Changes the run with this id, unless another one was opened meanwhile. */
  #changeOpened(id: string, change: (run: OpenedRun) => Partial<OpenedRun>): void {
    const { opened } = this.#now;
    if (opened?.id === id) this.#change({ opened: { ...opened, ...change(opened) } });
  }
}

function settle({ findings, handled }: OpenedRun, finding: Finding, action: PcScanFindingAction): Partial<OpenedRun> {
  return {
    handled: new Map(handled).set(finding.id ?? '', { finding, action }),
    findings: findings && {
      ...findings,
      total: findings.total - 1,
      entries: findings.entries.filter((other) => other.id !== finding.id),
    },
  };
}
