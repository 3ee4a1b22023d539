import type { Clock } from '../../clock.ts';
import { shownError } from '../../shownError.ts';
import { createStore } from '../../store.ts';
import { disconnectRdpSession, fetchRdpSession } from '../remoteRequests.ts';

const ASK_MS = 5000;

/**
 * Ends the session that others have on this computer. The host takes the banner away when it hears of the end; should
 * that never come, the backend is asked until it no longer knows of the session.
 */
export function createSessionEnd(sessionId: string, clock: Clock) {
  const store = createStore({ ending: false, error: '' });
  let asks = false;

  async function askWhetherItRuns(): Promise<void> {
    const session = await fetchRdpSession().catch(() => null);
    if (session && (!session.active || session.sessionId !== sessionId))
      await globalThis.desktopBridge?.closeRdpSession?.(sessionId);
    clock.after(ASK_MS, () => void askWhetherItRuns());
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,
    async press(): Promise<void> {
      if (store.getState().ending) return;
      store.setState({ ending: true, error: '' });
      try {
        await disconnectRdpSession(sessionId);
      } catch (error) {
        store.setState({ ending: false, error: shownError(error) });
      }
      if (asks) return;
      asks = true;
      clock.after(ASK_MS, () => void askWhetherItRuns());
    },
  };
}
