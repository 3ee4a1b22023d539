import type { SecurityCheckCalls } from '../../contract/endpoints/securityCheck.ts';
import type { Routes } from './feature.ts';

/** The last check, as the pages saved it. */
export const stored = (): { report: unknown; history: unknown } => ({ report: null, history: [] });

export const routes: Routes<SecurityCheckCalls> = {
  'GET /posture/report': ({ store }) => ({ ok: true, ...store.securityCheck }),
  'POST /posture/report'({ store }, { json: { report, history } }) {
    store.securityCheck = { report, history };
  },
};
