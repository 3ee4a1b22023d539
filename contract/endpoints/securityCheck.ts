/** What a run is told; the backend makes results of it. */
export interface SecurityRunContext {
  /** The VPN is connected. */
  corvaneConnected: boolean;
  /** `newest` is empty when nobody knows. */
  appUpdate: { state: 'available' | 'upToDate' | 'unknown'; newest: string };
  /** Empty when nobody knows. */
  appVersion: string;
}

/** One result of the backend, in its own vocabulary. */
export interface SentCheckResult {
  id: string;
  status: string;
  detail: Record<string, unknown>;
  credit?: number;
}

export interface SecurityCheckCalls {
  /** Both as the pages saved them. */
  'GET /posture/report': () => { ok: boolean; report: unknown; history: unknown };
  'POST /posture/report': (sent: { json: { report: unknown; history: unknown } }) => void;
  /** "already_running" comes with the job that runs. */
  'POST /posture/run': (sent: { json: SecurityRunContext }) => { ok: boolean; error?: string; jobId?: string };
  'GET /posture/status': (sent: { query: { id: string } }) => {
    ok: boolean;
    state: 'running' | 'done' | 'error';
    /** All results so far, in any order. */
    finished: SentCheckResult[];
  };
}
