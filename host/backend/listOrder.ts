import type { BackendRecord } from '../../contract/index.ts';
import type { Backend } from '../services.ts';

/**
 * A tool's whole list goes to the backend at once: an older one that arrived after a newer one would undo it. Pages see
 * to that among themselves, but a window may close while its list is still on the way.
 */
export function keepListsInOrder<B extends Backend>(backend: B): B {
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
