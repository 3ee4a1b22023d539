import type { BackendJobReply, Page, PageQuery } from './protectionService.ts';

export type PcScanMode = 'quick' | 'full';
type PcScanVerdict = 'MALICIOUS' | 'SUSPICIOUS';
export type PcScanFindingAction = 'quarantine' | 'ignore' | 'trust';

export interface PcScanRun {
  id: string;
  /** Missing for a completed run. */
  state?: 'done' | 'cancelled' | 'running';
  mode: PcScanMode;
  startedAt: string;
  finishedAt: string;
  filesScanned: number;
  /** Findings that the user has not dealt with yet. */
  findingsCount: number;
  /** Empty when there are no findings. */
  worstVerdict: PcScanVerdict | '';
}

export interface PcScanFinding {
  id: string;
  path: string;
  verdict: PcScanVerdict;
  reason: string;
  /** "proc" is a finding in the memory of a running program, which can only be ignored. */
  source: 'proc' | 'file';
}

export interface PcScanSchedule {
  enabled: boolean;
  /** 24 for daily, 168 for weekly, 720 for monthly. */
  intervalHours: number;
  mode: PcScanMode;
}

export interface PcScanCalls {
  /** The status of the current scan, or else of the last one. */
  'GET /widgets/pc-scan/status': () => {
    /** "running" during a scan. */
    state: string;
    mode?: PcScanMode;
    /** "counting" until the number of files is known. */
    phase?: string;
    runId?: string;
    filesScanned?: number;
    filesTotal?: number;
    findingsCount?: number;
    currentPath?: string;
    startedAt?: string;
    finishedAt?: string;
    etaSeconds?: number;
  };
  'POST /widgets/pc-scan/start': (sent: { json: { mode: PcScanMode } }) => { runId: string };
  'POST /widgets/pc-scan/cancel': () => void;
  /** Newest first. */
  'GET /widgets/pc-scan/runs': (sent: { query: PageQuery }) => Page<PcScanRun>;
  /** Without an id, all runs are deleted. */
  'DELETE /widgets/pc-scan/runs': (sent: { query: { id?: string } }) => void;
  'GET /widgets/pc-scan/results': (sent: { query: PageQuery & { runId: string } }) => Page<PcScanFinding>;
  'POST /widgets/pc-scan/action': (sent: { json: { id: string; action: PcScanFindingAction } }) => BackendJobReply;
  'GET /widgets/pc-scan/schedule': () => PcScanSchedule;
  'POST /widgets/pc-scan/schedule': (sent: { json: PcScanSchedule }) => PcScanSchedule;
  'GET /widgets/pc-scan/job': (sent: { query: { id: string } }) => BackendJobReply;
}
