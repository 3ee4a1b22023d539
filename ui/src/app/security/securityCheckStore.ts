/** The security check of this computer, as far as the rest of the client sees it. */
import { asRecord, fetchEndpointResult } from '../requests.ts';
import { createStore, useStore } from '../store.ts';
import type { SecurityCheckResult } from './securityScore.ts';

export interface SecurityCheckState {
  /** The saved report has been read. */
  loaded: boolean;
  /** The last check; null before the first. */
  report: { results: SecurityCheckResult[] } | null;
  /** Set while a check runs. */
  progress: object | null;
  /** A check is wanted; the security page starts it. */
  pendingStart: boolean;
}

const store = createStore<SecurityCheckState>({ loaded: false, report: null, progress: null, pendingStart: false });
let isStarted = false;

export const securityCheckStore = {
  getState: store.getState,
  subscribe: store.subscribe,
  /** Reads the saved report; once in the page's life. */
  async start(): Promise<void> {
    if (isStarted) return;
    isStarted = true;
    const results = asRecord((await fetchEndpointResult('GET /posture/report')).report)?.results;
    store.setState({ ...store.getState(), loaded: true, report: Array.isArray(results) ? { results } : null });
  },
  requestRun(): void {
    if (!store.getState().progress) store.setState({ ...store.getState(), pendingStart: true });
  },
};

export const useSecurityCheckState = (): SecurityCheckState => useStore(store);
