import type { BackendRecord } from '../../contract/index.ts';
import type { Backend } from '../services.ts';

/**
 * Sends the lists of tools one after the other. A tool always saves its whole list, so an older one that arrived late
 * would overwrite a newer one. Pages keep their own requests in order, but not across a closed window.
 */
export function keepListsInOrder<B extends Pick<Backend, 'sendPythonRequest'>>(backend: B): B {
  let last: Promise<unknown> = Promise.resolve();
  return {
    ...backend,
    sendPythonRequest(payload: BackendRecord, timeoutMs?: number | null) {
      const send = () => backend.sendPythonRequest(payload, timeoutMs);
      if (payload.path !== '/widgets/entries' || (payload.method ?? 'GET') === 'GET') return send();
      const answer = last.then(send);
      last = answer.catch(() => {});
      return answer;
    },
  };
}
