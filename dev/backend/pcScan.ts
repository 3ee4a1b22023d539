import type { PcScanCalls, PcScanFinding, PcScanMode, PcScanRun } from '../../contract/endpoints/pcScan.ts';
import { type Crowd, crowdOf, pageOf, present } from './crowd.ts';
import type { Routes, Scene } from './feature.ts';
import { followJob, serviceStopped, startJob } from './jobs.ts';
import { quarantineFile, trustFile } from './protectionRules.ts';
import { fileNumber, findingNumber } from './protectionSamples.ts';
import { Refusal, type World } from './world.ts';

interface StoredRun extends Omit<PcScanRun, 'findingsCount' | 'worstVerdict'> {
  findings: Crowd;
}

interface Scan {
  id: string;
  mode: PcScanMode;
  startedAt: string;
  /** In the time of `Clock.elapsed`. */
  since: number;
  /** The duration without counting, in milliseconds. */
  lasts: number;
  finds: number;
  end: () => void;
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const COUNTING_MS = 2500;
const LASTS_MS = { quick: 24_000, full: 120_000 };
const FILES = { quick: 48_213, full: 1_204_377 };

export const stored = (now: number) => ({
  /** Newest first. */
  runs: [pastRun(now, 2, 'quick'), pastRun(now, 9, 'quick'), pastRun(now, 16, 'full')],
  schedule: { enabled: false, intervalHours: 24, mode: 'quick' as PcScanMode },
  /** The number of findings of a scan. */
  finds: 0,
});

export const running = (): { scan: Scan | null; stopSchedule: () => void } => ({
  scan: null,
  stopSchedule: () => {},
});

export const scenes = {
  noAccount: { store: (now: number) => ({ pcScan: { ...stored(now), runs: [] } }) },
  /** Scans find threats, and there are alerts. */
  threats: {
    store: (now: number) => ({
      pcScan: { ...stored(now), runs: [pastRun(now, 0.2, 'quick', 5), ...stored(now).runs], finds: 6 },
    }),
  },
  busy: {
    store(now: number) {
      const older = Array.from({ length: 240 }, (_, week) => pastRun(now, 7 * week + 8, 'quick', week % 9 ? 0 : 4));
      return { pcScan: { ...stored(now), runs: [pastRun(now, 1, 'full', 25_000), ...older], finds: 25_000 } };
    },
  },
  /** The protection service is not running. */
  unprotected: { rules: serviceStopped('pc-scan', ['status', 'start', 'cancel', 'runs', 'results', 'schedule']) },
} satisfies Record<string, Scene>;

export function begin(world: World): void {
  const { pcScan } = world.running;
  pcScan.scan?.end();
  pcScan.scan = null;
  pcScan.stopSchedule();
  const wait = () => {
    pcScan.stopSchedule = world.clock.after(HOUR, () => {
      startWhenDue(world);
      wait();
    });
  };
  wait();
}

export const routes: Routes<PcScanCalls> = {
  'GET /widgets/pc-scan/status'({ store, running, clock }) {
    const { scan } = running.pcScan;
    const [last] = store.pcScan.runs;
    if (scan) return progressOf(scan, clock.elapsed());
    if (!last) return { state: 'idle' };
    const { id: runId, findings, state: _, ...run } = last;
    return { state: 'idle', runId, findingsCount: findings.count - findings.gone.length, ...run };
  },

  'POST /widgets/pc-scan/start'(world, { json: { mode } }) {
    if (mode !== 'quick' && mode !== 'full') throw new Refusal(400, 'bad_mode');
    if (world.running.pcScan.scan) throw new Refusal(409, 'already_running');
    return { runId: start(world, mode) };
  },
  'POST /widgets/pc-scan/cancel'(world) {
    // A scan finishes the current file first.
    if (world.running.pcScan.scan) world.clock.after(400, () => finish(world, 'cancelled'));
  },

  'GET /widgets/pc-scan/runs': ({ store }, { query }) => pageOf(store.pcScan.runs.map(tellRun), query),
  'DELETE /widgets/pc-scan/runs'({ store: { pcScan }, running }, { query: { id } }) {
    if (id && id === running.pcScan.scan?.id) throw new Refusal(409, 'run_in_progress');
    pcScan.runs = id ? pcScan.runs.filter((run) => run.id !== id) : [];
  },
  'GET /widgets/pc-scan/results'({ store }, { query }) {
    const run = store.pcScan.runs.find(({ id }) => id === query.runId);
    return pageOf(run ? findingsOf(run) : [], query);
  },

  'POST /widgets/pc-scan/action'(world, { json: { id, action } }) {
    return startJob(world, () => {
      const [runId, number] = id.split('/');
      const run = world.store.pcScan.runs.find((one) => one.id === runId);
      const finding = run && findingsOf(run).find((one) => one.id === id);
      if (!finding) return 'not_found';
      const refusal = findingNumber(Number(number)).refuses?.[action];
      if (refusal) return refusal;
      if (action === 'quarantine') quarantineFile(world, finding);
      if (action === 'trust') trustFile(world, finding);
      run.findings.gone.push(Number(number));
    });
  },
  'GET /widgets/pc-scan/job': (world, { query }) => followJob(world, query.id),

  'GET /widgets/pc-scan/schedule': ({ store }) => store.pcScan.schedule,
  'POST /widgets/pc-scan/schedule'({ store }, { json }) {
    if (!(json.intervalHours > 0)) throw new Refusal(400, 'bad_interval');
    store.pcScan.schedule = json;
    return json;
  },
};

export const control = (world: World) => ({
  /** Sets the number of findings of the next scans. */
  finds: (count: number) => {
    world.store.pcScan.finds = count;
  },
});

function start(world: World, mode: PcScanMode): string {
  const { clock, running, store } = world;
  const id = `scan-${clock.now()}`;
  const lasts = LASTS_MS[mode];
  const end = clock.after(COUNTING_MS + lasts, () => finish(world));
  const startedAt = new Date(clock.now()).toISOString();
  running.pcScan.scan = { id, mode, startedAt, since: clock.elapsed(), lasts, finds: store.pcScan.finds, end };
  return id;
}

function startWhenDue(world: World): void {
  const { schedule, runs } = world.store.pcScan;
  const last = Date.parse(runs[0]?.startedAt ?? '') || 0;
  const isDue = world.clock.now() - last >= schedule.intervalHours * HOUR;
  if (schedule.enabled && isDue && !world.running.pcScan.scan) start(world, schedule.mode);
}

function progressOf({ id, mode, startedAt, since, lasts, finds }: Scan, now: number) {
  const scanning = now - since - COUNTING_MS;
  const about = { state: 'running', mode, runId: id, startedAt };
  if (scanning < 0) return { ...about, phase: 'counting', filesScanned: 0, findingsCount: 0 };
  const fraction = Math.min(1, scanning / lasts);
  const filesScanned = Math.floor(FILES[mode] * fraction);
  return {
    ...about,
    phase: 'scanning',
    filesScanned,
    filesTotal: FILES[mode],
    findingsCount: Math.floor(finds * fraction),
    currentPath: fileNumber(filesScanned),
    etaSeconds: Math.ceil((lasts - scanning) / 1000),
  };
}

function finish({ running: { pcScan }, store, clock }: World, state: 'done' | 'cancelled' = 'done'): void {
  const { scan } = pcScan;
  if (!scan) return;
  scan.end();
  pcScan.scan = null;
  const { filesScanned, findingsCount } = progressOf(scan, clock.elapsed());
  store.pcScan.runs.unshift({
    id: scan.id,
    state,
    mode: scan.mode,
    startedAt: scan.startedAt,
    finishedAt: new Date(clock.now()).toISOString(),
    filesScanned: state === 'done' ? FILES[scan.mode] : filesScanned,
    findings: crowdOf(state === 'done' ? scan.finds : findingsCount),
  });
}

function pastRun(now: number, daysAgo: number, mode: PcScanMode, findings = 0): StoredRun {
  const finished = now - daysAgo * DAY;
  return {
    id: `scan-${finished}`,
    state: 'done',
    mode,
    startedAt: new Date(finished - LASTS_MS[mode]).toISOString(),
    finishedAt: new Date(finished).toISOString(),
    filesScanned: FILES[mode],
    findings: crowdOf(findings),
  };
}

const findingsOf = ({ id, findings }: StoredRun): PcScanFinding[] =>
  present(findings, (number) => {
    const { refuses: _, ...finding } = findingNumber(number);
    return { ...finding, id: `${id}/${number}` };
  });

function tellRun({ findings, ...run }: StoredRun): PcScanRun {
  const findingsCount = findings.count - findings.gone.length;
  // The first finding is malicious.
  const worstVerdict = findings.gone.includes(0) ? 'SUSPICIOUS' : 'MALICIOUS';
  return { ...run, findingsCount, worstVerdict: findingsCount ? worstVerdict : '' };
}
