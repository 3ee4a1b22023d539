/** What the pages know already; the backend turns it into results. */
export interface SecurityRunContext {
  /** The VPN is connected. */
  corvaneConnected: boolean;
  /** `newest` is empty when unknown. */
  appUpdate: { state: 'available' | 'upToDate' | 'unknown'; newest: string };
  /** Empty when unknown. */
  appVersion: string;
}

/** A result as the backend sends it. */
export interface SentCheckResult {
  id: string;
  status: string;
  detail: Record<string, unknown>;
  credit?: number;
}

export interface SecurityCheckCalls {
  /** Returns both as the pages saved them. */
  'GET /posture/report': () => { ok: boolean; report: unknown; history: unknown };
  'POST /posture/report': (sent: { json: { report: unknown; history: unknown } }) => void;
  /** The error "already_running" comes with the id of the current job. */
  'POST /posture/run': (sent: { json: SecurityRunContext }) => { ok: boolean; error?: string; jobId?: string };
  'GET /posture/status': (sent: { query: { id: string } }) => {
    ok: boolean;
    state: 'running' | 'done' | 'error';
    /** All results so far, in any order. */
    finished: SentCheckResult[];
  };
}
