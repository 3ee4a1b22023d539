import type { TlsAnswer, TlsFailure, TlsReport } from '../../../../../contract/index.ts';
import { createStore } from '../../store.ts';

interface TlsInspection {
  /** Increases with every answer, so that components can reset their state. */
  id: number;
  isBusy: boolean;
  /** The result of the last answer is either a report or a failure. It stays until the next answer. */
  report: TlsReport | null;
  failure: TlsFailure | null;
}

const NOTHING: Omit<TlsInspection, 'id'> = { isBusy: false, report: null, failure: null };

export function createTlsInspector(inspectTls: ((site: string) => Promise<TlsAnswer>) | undefined) {
  const store = createStore<TlsInspection>({ id: 0, ...NOTHING });
  /** The id of the latest inspection. Clearing the result also increases it, so that late answers are ignored. */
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
