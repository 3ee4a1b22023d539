export interface SecurityCheckCalls {
  /** Both as the pages saved them. */
  'GET /posture/report': () => { ok: boolean; report: unknown; history: unknown };
  'POST /posture/report': (sent: { json: { report: unknown; history: unknown } }) => void;
}
