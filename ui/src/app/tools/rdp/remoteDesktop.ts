/** The state and the actions of the Remote Desktop tool: the list of computers, the request, and the session. */
import { t } from 'i18next';
import type { RdpPeer, SessionType } from '../../../../../contract/endpoints/remoteSessions.ts';
import type { RdpPolicyEvent, RdpSessionEvent } from '../../../../../contract/index.ts';
import type { Clock } from '../../clock.ts';
import { isSame } from '../../isSame.ts';
import { createPageLog } from '../../pageLog.ts';
import {
  cancelRdpRequest,
  connectRdpPeer,
  disconnectRdpSession,
  fetchRdpPeers,
  fetchRdpSession,
  type RdpPeerList,
  type RdpSessionProbe,
  sessionTypeOf,
} from '../../remote/remoteRequests.ts';
import { rdpBrokerErrorText, rdpDenialText, rdpFailureText, requesterName } from '../../remote/sessionTexts.ts';
import { errorText } from '../../requests.ts';
import { shownError } from '../../shownError.ts';
import { createStore, endAll, type Readable } from '../../store.ts';
import { peerSupportsTerminal, readRdpFavourites, toggleRdpFavourite } from './peers.ts';

export const REFRESH_MS = 5000;

export interface RemoteDesktopState
  extends Pick<RdpPeerList, 'peers' | 'policyBlocked' | 'terminalPolicyBlocked' | 'components'> {
  /** The list is being read, and the user is waiting for it. */
  loading: boolean;
  error: string;
  status: string;
  /** The id of the computer that was asked and has not answered yet. */
  pendingPeer: string;
  /** The id of the other computer in the session, if it is known. */
  livePeer: string;
  /** Empty without a session. */
  sessionId: string;
  sessionType: SessionType;
  /** This computer shows the other one, and not the other way round. */
  isViewer: boolean;
  /** A request is being cancelled, or a session is being ended. */
  closing: boolean;
  favourites: string[];
  /** The type of the next request. */
  requestType: SessionType;
  /** Messages of the broker and the backend. Empty if the user has dismissed them. */
  brokerError: string;
  note: string;
  /** The progress of connecting to the broker. */
  connectingNote: string;
  diagnostics: RdpPeerList['diagnostics'] | null;
  probe: RdpSessionProbe | null;
  /** The computer whose access code the user has to enter, and why the last code was refused. */
  codePeer: RdpPeer | null;
  codeError: string;
}

const START: RemoteDesktopState = {
  peers: [],
  policyBlocked: false,
  terminalPolicyBlocked: false,
  components: null,
  loading: false,
  error: '',
  status: '',
  pendingPeer: '',
  livePeer: '',
  sessionId: '',
  sessionType: 'screen',
  isViewer: false,
  closing: false,
  favourites: [],
  requestType: 'screen',
  brokerError: '',
  note: '',
  connectingNote: '',
  diagnostics: null,
  probe: null,
  codePeer: null,
  codeError: '',
};

const NO_SESSION = { sessionId: '', livePeer: '', sessionType: 'screen', isViewer: false } as const;
const CODE_REFUSALS = ['access_code_rejected', 'unattended_off'];

const log = createPageLog('rdp-widget');

export const peerName = (peer: RdpPeer): string =>
  peer.display_name || peer.device_id || peer.email || t('widgets.content.rdp.unknownDevice');

export type RemoteDesktop = ReturnType<typeof createRemoteDesktop>;

export function createRemoteDesktop(clock: Clock) {
  const store = createStore<RemoteDesktopState>({ ...START, favourites: readRdpFavourites() });
  const change = (changes: Partial<RemoteDesktopState>) => store.setState({ ...store.getState(), ...changes });
  const state = store.getState;

  let refreshing: 'background' | 'foreground' | null = null;
  /** The error about the list. It is cleared when the list can be read again. */
  let listError = '';
  /** The number of times that the session was changed by an event or by the user. */
  let sessionNews = 0;
  let dismissed = { brokerError: '', note: '' };
  let lastLoggedProbe = '';
  /** The computer that was asked with a code, until the broker has answered. */
  let codeRequestPeer: RdpPeer | null = null;
  /** The user has cancelled the request, so the event about its end is expected. */
  let cancelled = false;

  // ---- The list of computers ----

  async function refresh(wish: 'background' | 'foreground' = 'foreground'): Promise<void> {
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
    const newsBefore = sessionNews;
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
    const willApply = probe !== null && sessionNews === newsBefore;
    logProbe(probe, willApply);
    change({ probe });
    if (!willApply) return;
    if (!probe.active) {
      // A backend that has crashed never reports the end of its session.
      const isOver = state().sessionId !== '';
      change({ ...NO_SESSION, ...(isOver && { status: t('widgets.content.rdp.sessionEnded') }) });
      return;
    }
    const { sessionId } = probe;
    const { livePeer } = sessionId === state().sessionId ? state() : NO_SESSION;
    change({ sessionId, livePeer, sessionType: sessionTypeOf(probe.sessionType), isViewer: probe.role === 'viewer' });
  }

  function logProbe(probe: RdpSessionProbe | null, willApply: boolean): void {
    const heardNothingYet = sessionNews === 0;
    const backendActive = probe?.active ?? null;
    const backendSessionId = probe?.sessionId ?? null;
    const windowHeldSessionId = state().sessionId;
    const key = [backendActive, backendSessionId, heardNothingYet, windowHeldSessionId].join('|');
    if (key === lastLoggedProbe) return;
    lastLoggedProbe = key;
    log('session probe', { backendActive, backendSessionId, heardNothingYet, windowHeldSessionId, willApply });
  }

  function takeList(list: RdpPeerList): void {
    const { peers, policyBlocked, terminalPolicyBlocked, components, diagnostics } = list;
    const brokerError = policyBlocked ? '' : rdpBrokerErrorText(t, list.error);
    const note = policyBlocked ? '' : list.note;
    // Keeping the same array avoids rendering the list again.
    change({
      peers: isSame(peers, state().peers) ? state().peers : peers,
      policyBlocked,
      terminalPolicyBlocked,
      components,
      diagnostics,
      brokerError: brokerError === dismissed.brokerError ? '' : brokerError,
      note: note === dismissed.note ? '' : note,
      connectingNote: list.connecting ? list.statusNote : '',
    });
  }

  // ---- Requests and sessions ----

  /** Why the chosen type of session cannot be requested from this computer. Empty if it can. */
  function refusal(peer: RdpPeer): string {
    const { policyBlocked, terminalPolicyBlocked, requestType } = state();
    if (policyBlocked) return t('widgets.content.rdp.policyBlockedTitle');
    if (requestType !== 'terminal') return '';
    if (terminalPolicyBlocked) return t('widgets.content.rdp.terminalPolicyBlockedTitle');
    return peerSupportsTerminal(peer) ? '' : t('widgets.content.rdp.terminalUnsupportedPeer');
  }

  async function request(peer: RdpPeer, accessCode = ''): Promise<void> {
    const error = refusal(peer);
    const { requestType: sessionType, pendingPeer, sessionId } = state();
    if (error) return change({ error });
    if (pendingPeer || sessionId) return;

    cancelled = false;
    codeRequestPeer = accessCode ? peer : null;
    const isStillPending = () => state().pendingPeer === peer.device_id;
    change({ error: '', status: '', pendingPeer: peer.device_id });
    try {
      await connectRdpPeer(peer.device_id, { sessionType, accessCode });
      // The other computer may already have answered.
      if (isStillPending()) change({ status: waitingText(peer, sessionType, accessCode) });
    } catch (thrown) {
      if (isStillPending())
        change({ pendingPeer: '', error: shownError(thrown, t('widgets.content.rdp.couldNotStartSession')) });
    }
  }

  function waitingText(peer: RdpPeer, sessionType: SessionType, accessCode: string): string {
    const name = peerName(peer);
    if (accessCode) return t('widgets.content.rdp.waitingWithCode', { name });
    return sessionType === 'terminal'
      ? t('widgets.content.rdp.terminalWaitingFor', { name })
      : t('widgets.content.rdp.waitingFor', { name });
  }

  /** Ends a request or a session. After a failure, only the error is shown. */
  async function close(work: () => Promise<unknown>, done: () => void): Promise<void> {
    if (state().closing) return;
    change({ closing: true, error: '' });
    try {
      await work();
      done();
    } catch (thrown) {
      change({ error: shownError(thrown) });
    }
    change({ closing: false });
  }

  function cancel(): Promise<void> {
    const { pendingPeer } = state();
    cancelled = true;
    return close(
      () =>
        cancelRdpRequest().catch((error) => {
          cancelled = false;
          throw error;
        }),
      () => {
        if (state().pendingPeer !== pendingPeer) return;
        change({ pendingPeer: '', status: t('widgets.content.rdp.requestCancelled') });
      },
    );
  }

  async function endSession(): Promise<void> {
    const { sessionId } = state();
    if (!sessionId) return;
    await close(
      () => disconnectRdpSession(sessionId),
      () => {
        sessionNews += 1;
        if (state().sessionId !== sessionId) return;
        change({ ...NO_SESSION, status: t('widgets.content.rdp.sessionEnded') });
      },
    );
  }

  // ---- Events from the broker ----

  function onSessionEvent(event: RdpSessionEvent): void {
    const { type } = event;
    if (type === 'session_started' || type === 'session_ended' || type === 'session_failed') sessionNews += 1;
    if (type === 'session_started') onStarted(event);
    else if (type === 'session_unattended')
      change({ status: t('widgets.content.rdp.unattendedAccepted', { name: requesterName(event) }) });
    else if (type === 'session_denied') onDenied(event);
    else if (type === 'session_ended' || type === 'session_failed') onEnded(event);
  }

  function onStarted({ session_id, session_type, role }: RdpSessionEvent): void {
    const sessionType = sessionTypeOf(session_type);
    const livePeer = role === 'host' ? '' : state().pendingPeer;
    cancelled = false;
    codeRequestPeer = null;
    change({
      sessionId: String(session_id ?? ''),
      sessionType,
      livePeer,
      isViewer: role === 'viewer' || livePeer !== '',
      pendingPeer: '',
      status:
        sessionType === 'terminal'
          ? t('widgets.content.rdp.terminalSessionActive')
          : t('widgets.content.rdp.sessionActive'),
    });
  }

  function onDenied(event: RdpSessionEvent): void {
    const reason = String(event.reason ?? '');
    const isAboutCode = CODE_REFUSALS.includes(reason);
    if (event.local && isAboutCode) {
      change({ status: t('widgets.content.rdp.hostCodeRejected', { name: requesterName(event) }) });
      return;
    }
    // The user of this computer has declined, or has not answered.
    if (event.role === 'host') return;

    change({ pendingPeer: '', status: '' });
    const askedWithCode = codeRequestPeer;
    codeRequestPeer = null;
    if (askedWithCode && (isAboutCode || reason === 'rejected_by_user')) {
      const codeError = rdpDenialText(t, isAboutCode ? reason : 'access_code_rejected');
      change({ codePeer: askedWithCode, codeError });
    } else change({ error: rdpDenialText(t, reason) });
  }

  function onEnded({ type, session_id, reason, local }: RdpSessionEvent): void {
    const { sessionId } = state();
    // A late event about an earlier request does not concern the current session.
    if (sessionId && session_id && session_id !== sessionId) return;
    change({ ...NO_SESSION, pendingPeer: '' });
    if (type === 'session_failed') {
      change({ error: rdpFailureText(t, String(reason ?? ''), Boolean(local)), status: '' });
      return;
    }
    const status = cancelled ? t('widgets.content.rdp.requestCancelled') : t('widgets.content.rdp.sessionEnded');
    cancelled = false;
    change({ status });
  }

  const onPolicy = ({ blocked, terminal_blocked }: RdpPolicyEvent) =>
    change({
      policyBlocked: Boolean(blocked),
      ...(typeof terminal_blocked === 'boolean' && { terminalPolicyBlocked: terminal_blocked }),
    });

  function start(): () => void {
    let stopTimer = () => {};
    const tick = () => {
      stopTimer = clock.after(REFRESH_MS, tick);
      void refresh('background');
    };
    stopTimer = clock.after(REFRESH_MS, tick);
    void refresh();
    const on = globalThis.desktopBridge?.on;
    return endAll([on?.('rdp-session', onSessionEvent), on?.('rdp-policy-changed', onPolicy), () => stopTimer()]);
  }

  const readable: Readable<RemoteDesktopState> = { getState: store.getState, subscribe: store.subscribe };
  return {
    ...readable,
    start,
    refresh: () => void refresh(),
    refusal,
    request,
    cancel,
    endSession,
    chooseType: (requestType: SessionType) => change({ requestType }),
    toggleFavourite: (deviceId: string) => change({ favourites: toggleRdpFavourite(state().favourites, deviceId) }),
    dismissError: () => change({ error: '' }),
    /** Hides the message until it changes. */
    dismiss(message: 'brokerError' | 'note'): void {
      dismissed = { ...dismissed, [message]: state()[message] };
      change({ [message]: '' });
    },
    openCode: (codePeer: RdpPeer) => change({ codePeer, codeError: '' }),
    closeCode: () => change({ codePeer: null, codeError: '' }),
    /** For the sharing settings. */
    showError: (error: string) => change({ error }),
    showStatus: (status: string) => change({ status }),
  };
}
