import type { CertificateOwner, NamedProfile, ProfileIdentity, TunnelRequest } from './profiles.ts';

/** The state of one profile's tunnel. */
export interface ConnectionLog extends CertificateOwner {
  /** The profile's name, with or without ".ovpn" or ".log". */
  user: string;
  /** CONNECTED, CONNECTING, DISCONNECTED, or a word that starts with ERROR. */
  connection: string;
  phase?: string;
  route_fallbacks?: number | string;
  issue_message?: string;
}

export type ConnectCommand = NamedProfile & { action: 'connect'; mfa?: string } & {
  [key: `connect-${string}`]: string;
};
/** Everything that can be done with a profile. */
type VpnCommand =
  | ConnectCommand
  | (ProfileIdentity & { action: 'delete' })
  | (ProfileIdentity & { action?: undefined; fetchnewcert: 'fetchnewcert' });

export interface TunnelCalls {
  /** Connecting may be answered with an image: the enrolment QR code that must be scanned first. */
  'POST /command_vpn': (sent: { json: VpnCommand }) => { status: string };
  'GET /disconnect_force': () => { status: string };
  'GET /check_logs': () => ConnectionLog[];
  /** Details of the current connection, keyed by label. */
  'POST /connection_data': (sent: { json: TunnelRequest }) => Record<string, unknown>;
  'POST /connection_live_logs': (sent: { json: TunnelRequest & { limit: number } }) => {
    profile: string;
    /** Oldest first. */
    lines: string[];
    log_available: boolean;
  };
}
