/** The possible courses of a connection attempt, step by step. */

export interface TunnelRecord {
  /** CONNECTED, CONNECTING, DISCONNECTED, or a word that starts with ERROR. */
  connection: string;
  phase?: string;
  route_fallbacks?: number;
  issue_message?: string;
}

export interface TunnelMoment {
  /** In milliseconds since the start of the course. */
  at: number;
  /** Changes to the tunnel's record. */
  record?: Partial<TunnelRecord>;
  push?: { checkvpnstatus: string; abort?: boolean; reason?: string };
  log?: string;
  notice?: [type: string, message: string];
}

const toSignIn: TunnelMoment[] = [
  {
    at: 0,
    record: { connection: 'CONNECTING', phase: 'requested', route_fallbacks: 0, issue_message: '' },
    push: { checkvpnstatus: 'connecting' },
    log: 'OpenVPN process started',
  },
  { at: 400, record: { phase: 'gateway' }, log: 'TCP/UDP: Trying remote address 203.0.113.20:1194' },
  { at: 1300, record: { phase: 'authenticating' }, log: 'TLS: Initial packet from 203.0.113.20:1194' },
];
const connected = {
  record: { connection: 'CONNECTED', phase: 'connected' },
  push: { checkvpnstatus: 'connected' },
  log: 'Initialization Sequence Completed',
};

export const TUNNEL_COURSES = {
  connects: [
    ...toSignIn,
    { at: 2400, record: { phase: 'tunnel' }, log: 'Control Channel: TLSv1.3, key exchange X25519MLKEM768' },
    { at: 4000, ...connected, notice: ['success', 'Connection successful.'] },
  ],
  wrongCode: [
    ...toSignIn,
    {
      at: 2200,
      record: { connection: 'DISCONNECTED', phase: '', issue_message: 'AUTH FAILED' },
      push: { checkvpnstatus: 'disconnected' },
      log: 'AUTH: Received control message: AUTH_FAILED',
      notice: ['error', 'Connection failed: either you inserted the wrong MFA code or it has expired.'],
    },
  ],
  /** For an established tunnel: the connection is lost and restored automatically. */
  reconnects: [
    { at: 0, record: { connection: 'CONNECTING', phase: 'gateway' }, log: 'Inactivity timeout, reconnecting' },
    { at: 9000, ...connected },
  ],
  /** For an established tunnel: the company's server closes it. */
  drops: [
    {
      at: 0,
      record: { connection: 'DISCONNECTED', phase: '' },
      push: { checkvpnstatus: 'disconnected', abort: true, reason: 'The company ended this connection.' },
      log: 'Received control message: HALT',
      notice: ['warning', 'The company ended this connection.'],
    },
  ],
} satisfies Record<string, TunnelMoment[]>;

/** One of the courses above, or any other. */
export type TunnelCourse = keyof typeof TUNNEL_COURSES | TunnelMoment[];
