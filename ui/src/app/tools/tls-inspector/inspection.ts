import type { TlsAnswer, TlsFailure, TlsReport } from '../../../../../contract/index.ts';
import { createStore } from '../../store.ts';

export interface TlsInspection {
  /** Grows with every answer: what belongs to one ends with it. */
  id: number;
  isBusy: boolean;
  /** Of the last answer, as is the failure; both stay until the next one is there. */
  report: TlsReport | null;
  failure: TlsFailure | null;
}

const NOTHING: Omit<TlsInspection, 'id'> = { isBusy: false, report: null, failure: null };

export function createTlsInspector(inspectTls: ((site: string) => Promise<TlsAnswer>) | undefined) {
  const store = createStore<TlsInspection>({ id: 0, ...NOTHING });
  /** The latest site asked about, or its end. */
  let latest = 0;

  return {
    ...store,

    async inspect(site: string): Promise<void> {
      if (!site.trim() || !inspectTls) return;
      latest += 1;
      const id = latest;
      store.setState({ ...store.getState(), isBusy: true });
      const answer = await inspectTls(site.trim()).catch((): TlsAnswer => ({ ok: false, failure: 'unreachable' }));
      if (id !== latest) return;
      store.setState({ id, ...NOTHING, ...(answer.ok ? { report: answer.report } : { failure: answer.failure }) });
    },

    clear(): void {
      latest += 1;
      store.setState({ id: latest, ...NOTHING });
    },
  };
}
