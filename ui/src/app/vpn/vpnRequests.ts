/** The backend calls for the tunnel. */
import type { NamedProfile, TunnelRequest } from '../../../../contract/endpoints/profiles.ts';
import type { ConnectCommand } from '../../../../contract/endpoints/tunnel.ts';
import type { EndpointResponse } from '../../../../contract/index.ts';
import {
  asRecord,
  fetchEndpoint,
  fetchEndpointRecord,
  fetchEndpointResponse,
  refusalText,
  requestChange,
} from '../requests.ts';
import type { ConnectionLogRecord } from './startupSelection.ts';

/** The details of a tunnel by their labels, or an `error`. */
export type ConnectionDataRecord = Record<string, unknown>;

const LIVE_LOG_LINES = 200;

export async function fetchConnectionLogs(): Promise<ConnectionLogRecord[]> {
  const logs = await fetchEndpoint('GET /check_logs');
  return Array.isArray(logs) ? logs.filter((log) => asRecord(log) !== null) : [];
}

export const fetchConnectionData = (tunnel: TunnelRequest) => fetchEndpoint('POST /connection_data', { json: tunnel });

export const fetchConnectionLiveLogs = (tunnel: TunnelRequest) =>
  fetchEndpointRecord('POST /connection_live_logs', { json: { ...tunnel, limit: LIVE_LOG_LINES } });

export const sendVpnCommand = (command: ConnectCommand) =>
  fetchEndpointResponse('POST /command_vpn', { json: command });

/** Ends the tunnel and any running connect. Throws if the backend fails to. */
export async function forceDisconnect(): Promise<void> {
  await requestChange('GET /disconnect_force');
}

export const buildVpnCommand = (base: NamedProfile, mfa = ''): ConnectCommand => ({
  ...base,
  action: 'connect',
  [`connect-${base.profile}`]: `connect-${base.profile}`,
  ...(mfa && { mfa }),
});

/** Why a connect was refused, or an empty text if it was accepted. */
export function connectReplyError({ ok, body }: Pick<EndpointResponse, 'ok' | 'body'>, fallback: string): string {
  if (ok === true && !asRecord(body)?.error) return '';
  return refusalText(body) || fallback;
}

/** The backend answers with a QR code if the user has to scan it before connecting. */
export const isQrImageReply = (reply: EndpointResponse): boolean =>
  reply.ok === true && reply.body_type === 'base64' && contentType(reply).toLowerCase().startsWith('image/');

export const contentType = ({ headers }: EndpointResponse): string =>
  headers?.['Content-Type'] ?? headers?.['content-type'] ?? '';
