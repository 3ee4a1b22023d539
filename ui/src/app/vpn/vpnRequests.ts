/** The backend calls of the tunnel itself. */
import type { EndpointResponse } from '../../../../contract/index.ts';
import { asRecord, fetchEndpoint, fetchEndpointResponse, secretHeaders } from '../requests.ts';
import type { ConnectionLogRecord } from './startupSelection.ts';

/** The details of a running tunnel by their labels, or an `error`. */
export type ConnectionDataRecord = Record<string, unknown>;

/** Who asks about which profile's tunnel; `user` is the profile's name without its ending. */
export interface TunnelRequest {
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
  user: string;
}

export interface LiveLogReply {
  profile?: string;
  /** Oldest first. */
  lines?: unknown[];
  log_available?: boolean;
  error?: string;
}

export interface CommandBase {
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
  name: string;
  /** File name, with ".ovpn". */
  profile: string;
}
export type VpnConnectCommand = CommandBase & { action: 'connect'; mfa?: string } & {
  [key: `connect-${string}`]: string;
};

const LIVE_LOG_LINES = 200;

export async function fetchConnectionLogs(): Promise<ConnectionLogRecord[]> {
  const logs = await fetchEndpoint('/check_logs', { headers: await secretHeaders() });
  return Array.isArray(logs) ? logs.filter((log) => asRecord(log) !== null) : [];
}

export const fetchConnectionData = async (tunnel: TunnelRequest): Promise<unknown> =>
  fetchEndpoint('/connection_data', { method: 'POST', headers: await secretHeaders(), json: tunnel });

export const fetchConnectionLiveLogs = async (tunnel: TunnelRequest): Promise<LiveLogReply | null> =>
  fetchEndpoint('/connection_live_logs', {
    method: 'POST',
    headers: await secretHeaders(),
    json: { ...tunnel, limit: LIVE_LOG_LINES },
  });

export const sendVpnCommand = async (command: VpnConnectCommand): Promise<EndpointResponse> =>
  fetchEndpointResponse('/command_vpn', { method: 'POST', headers: await secretHeaders(), json: command });

/** Ends any tunnel and any connect under way. Throws when the backend could not. */
export async function forceDisconnect(): Promise<void> {
  const answer = await fetchEndpoint('/disconnect_force', { headers: await secretHeaders() });
  const error = asRecord(answer)?.error;
  if (error) throw new Error(String(error));
}

export const buildVpnCommand = (base: CommandBase, mfa = ''): VpnConnectCommand => ({
  ...base,
  action: 'connect',
  [`connect-${base.profile}`]: `connect-${base.profile}`,
  ...(mfa && { mfa }),
});

/** Why a connect was refused; empty when the backend took it. */
export function connectReplyError({ ok, body }: Pick<EndpointResponse, 'ok' | 'body'>, fallback: string): string {
  const { error, message } = asRecord(body) ?? {};
  if (ok === true) return error ? String(error).trim() || fallback : '';
  const reason = typeof body === 'string' ? body.trim() : String(error || message || '').trim();
  return reason || fallback;
}

/** The backend did not connect: the user must first scan the profile's enrolment QR code. */
export const isQrImageReply = (reply: EndpointResponse): boolean =>
  reply.ok === true && reply.body_type === 'base64' && contentType(reply).toLowerCase().startsWith('image/');

export const contentType = ({ headers }: EndpointResponse): string =>
  headers?.['Content-Type'] ?? headers?.['content-type'] ?? '';
