import type { RdpPeer, SessionType } from '../../../../../contract/endpoints/remoteSessions.ts';
import type { RdpPeerList, RdpSessionProbe } from '../../remote/remoteRequests.ts';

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

export const START: RemoteDesktopState = {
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
