/** Reads the list of computers and the current session from the backend. */
import { t } from 'i18next';
import type { RdpPeer } from '../../../../../contract/endpoints/remoteSessions.ts';
import { createPageLog } from '../../pageLog.ts';
import { fetchRdpPeers, fetchRdpSession, type RdpPeerList, type RdpSessionProbe } from '../../remote/remoteRequests.ts';
import { rdpBrokerErrorText } from '../../remote/sessionTexts.ts';
import { errorText } from '../../requests.ts';
import { sameJson } from '../../sameJson.ts';
import { shownError } from '../../shownError.ts';
import type { RemoteDesktopState } from './remoteDesktopState.ts';

interface DesktopAccess {
  state(): RemoteDesktopState;
  change(changes: Partial<RemoteDesktopState>): void;
  /** Grows whenever an event or the user changes the session. */
  sessionNews(): number;
  takeSession(probe: RdpSessionProbe): void;
}

const log = createPageLog('rdp-widget');

export function createPeerFeed({ state, change, sessionNews, takeSession }: DesktopAccess) {
  let refreshing: 'background' | 'foreground' | null = null;
  /** The error about the list. It is cleared when the list can be read again. */
  let listError = '';
  let dismissed = { brokerError: '', note: '' };
  let lastLoggedProbe = '';

  async function refreshRdpPeers(wish: 'background' | 'foreground' = 'foreground'): Promise<void> {
    if (wish === 'foreground') {
      dismissed = { brokerError: '', note: '' };
      change({ loading: true, error: '' });
    }
    if (refreshing) {
      // The refresh that is already running also serves the user.
      if (wish === 'foreground') refreshing = wish;
      return;
    }
    refreshing = wish;
    const newsBefore = sessionNews();
    try {
      const [list, probe] = await Promise.all([fetchRdpPeers(), probeSession()]);
      takeProbe(probe, newsBefore);
      takeList(list);
      if (state().error === listError) change({ error: '' });
    } catch (error) {
      if (refreshing === 'foreground') {
        listError = shownError(error, t('widgets.content.rdp.couldNotLoadDevices'));
        change({ error: listError });
      }
    }
    if (refreshing === 'foreground') change({ loading: false });
    refreshing = null;
  }

  const probeSession = () =>
    fetchRdpSession().catch((error) => {
      log('session probe failed', { error: errorText(error) }, 'warn');
      return null;
    });

  /** If the session has changed since the request was sent, the answer is outdated. */
  function takeProbe(probe: RdpSessionProbe | null, newsBefore: number): void {
    const willApply = probe !== null && sessionNews() === newsBefore;
    logProbe(probe, willApply);
    change({ probe });
    if (willApply) takeSession(probe);
  }

  function logProbe(probe: RdpSessionProbe | null, willApply: boolean): void {
    const heardNothingYet = sessionNews() === 0;
    const backendActive = probe?.active ?? null;
    const backendSessionId = probe?.sessionId ?? null;
    const windowHeldSessionId = state().sessionId;
    const key = [backendActive, backendSessionId, heardNothingYet, windowHeldSessionId].join('|');
    if (key === lastLoggedProbe) return;
    lastLoggedProbe = key;
    log('session probe', { backendActive, backendSessionId, heardNothingYet, windowHeldSessionId, willApply });
  }

  function takeList(list: RdpPeerList): void {
    const { policyBlocked, terminalPolicyBlocked, components, diagnostics } = list;
    // A computer that goes offline while it is being asked stays in the list, where the user can cancel the request.
    const isAsked = ({ device_id }: RdpPeer) => device_id === state().pendingPeer;
    const peers = list.peers.some(isAsked) ? list.peers : [...list.peers, ...state().peers.filter(isAsked)];
    const brokerError = policyBlocked ? '' : rdpBrokerErrorText(t, list.error);
    const note = policyBlocked ? '' : list.note;
    // Keeping the same array avoids rendering the list again.
    change({
      peers: sameJson(peers, state().peers) ? state().peers : peers,
      policyBlocked,
      terminalPolicyBlocked,
      components,
      diagnostics,
      brokerError: brokerError === dismissed.brokerError ? '' : brokerError,
      note: note === dismissed.note ? '' : note,
      connectingNote: list.connecting ? list.statusNote : '',
    });
  }

  return {
    refreshRdpPeers,
    /** Hides the message until it changes. */
    dismiss(message: 'brokerError' | 'note'): void {
      dismissed = { ...dismissed, [message]: state()[message] };
      change({ [message]: '' });
    },
  };
}
