import type { Clock } from '../../clock.ts';
import { shownError } from '../../shownError.ts';
import { createStore } from '../../store.ts';
import { disconnectRdpSession, fetchRdpSession } from '../remoteRequests.ts';

const POLL_MS = 5000;

/**
 * Ends the session in which somebody is controlling this computer. The host closes the banner when the end is reported.
 * In case the report is missing, the backend is asked regularly whether the session still exists. If it does, the user
 * can try again.
 */
export function createSessionEnd(sessionId: string, clock: Clock) {
  const store = createStore({ ending: false, error: '' });
  let isPolling = false;
  /** The backend has not answered the last press yet. */
  let isAsked = false;

  async function poll(): Promise<void> {
    const session = await fetchRdpSession().catch(() => null);
    if (session && (!session.active || session.sessionId !== sessionId))
      await globalThis.desktopBridge?.closeRdpSession?.(sessionId);
    else if (!isAsked) store.setState({ ...store.getState(), ending: false });
    clock.after(POLL_MS, () => void poll());
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    async press(): Promise<void> {
      if (store.getState().ending) return;
      store.setState({ ending: true, error: '' });
      isAsked = true;
      try {
        await disconnectRdpSession(sessionId);
      } catch (error) {
        store.setState({ ending: false, error: shownError(error) });
      }
      isAsked = false;
      if (isPolling) return;
      isPolling = true;
      clock.after(POLL_MS, () => void poll());
    },
  };
}
