/** How pages reach the backend. Each helper reports failure in its own way; see the end of each. */
import { t } from 'i18next';
import {
  type AnswerTo,
  carriesSecret,
  type Endpoint,
  type EndpointRequest,
  type EndpointResponse,
  type Sent,
} from '../../../contract/index.ts';
import { bridgeFunction } from './bridge.ts';

interface EndpointOptions {
  method?: string;
  headers?: Record<string, string>;
  query?: Record<string, string>;
  json?: unknown;
  form?: Record<string, string>;
  files?: EndpointRequest['files'];
}

async function secretHeaders(): Promise<Record<string, string>> {
  const getSecret = bridgeFunction('getSecret', 'The page bridge is unavailable.');
  return { 'X-Secret-Key': await getSecret() };
}

export function buildEndpointRequest(path: string, options: EndpointOptions = {}): EndpointRequest {
  const { method = 'GET', headers = {}, query, json, form, files } = options;
  return {
    path,
    method: method.toUpperCase(),
    headers,
    ...(query && Object.keys(query).length > 0 && { query }),
    ...(json !== undefined && { json }),
    ...(form && { form }),
    ...(files && { files }),
  };
}

export function readEndpointBody(response: EndpointResponse | null | undefined): unknown {
  if (!response) return null;
  if (response.body_type === 'text') return textOf(response.body);
  return response.body ?? null;
}

/** The whole answer, its body decoded, whatever its status. Throws only when the call itself fails. */
export async function fetchEndpointResponse<E extends Endpoint>(
  endpoint: E,
  ...[sent]: Sent<E>
): Promise<EndpointResponse> {
  const [method, path = ''] = endpoint.split(' ');
  const headers = carriesSecret(path) ? await secretHeaders() : {};
  const send = bridgeFunction('requestEndpoint', 'The endpoint bridge is unavailable.');
  const response = await send(buildEndpointRequest(path, { ...sent, method, headers }));
  return { ...response, body: readEndpointBody(response) };
}

/** The decoded body; throws the backend's own words when the answer is a failure. */
export async function fetchEndpoint<E extends Endpoint>(endpoint: E, ...sent: Sent<E>): Promise<unknown> {
  const response = await fetchEndpointResponse(endpoint, ...sent);
  if (response.ok !== true) throw new Error(refusalText(response.body, t('common.requestFailed')));
  return response.body;
}

/** As `fetchEndpoint`, for a body that is a record: its fields, and none of anything else. */
export async function fetchEndpointRecord<E extends Endpoint>(endpoint: E, ...sent: Sent<E>): Promise<AnswerTo<E>> {
  return (asRecord(await fetchEndpoint(endpoint, ...sent)) ?? {}) as AnswerTo<E>;
}

/** The backend's own words in the body of a failed answer. `silent` stands for a record without any. */
export function refusalText(body: unknown, silent = ''): string {
  if (typeof body === 'string') return body.trim();
  const { error, message } = asRecord(body) ?? {};
  return String(error || message || silent).trim();
}

export interface EndpointResult {
  ok?: boolean;
  error?: string;
  [field: string]: unknown;
}

/** A record that says itself whether the call succeeded. Never throws. */
export async function fetchEndpointResult<E extends Endpoint>(
  endpoint: E,
  ...sent: Sent<E>
): Promise<AnswerTo<E> & Pick<EndpointResult, 'ok' | 'error'>> {
  try {
    const response = await fetchEndpointResponse(endpoint, ...sent);
    const result = endpointResultBody(response);
    return response.ok === true || 'ok' in result ? result : { ...result, ok: false };
  } catch (error) {
    return { ok: false, error: errorText(error) || 'unreachable' };
  }
}

export function endpointResultBody(response: EndpointResponse): EndpointResult {
  const { body } = response;
  return asRecord(body) ?? { ok: false, error: typeof body === 'string' && body ? body : 'no_reply' };
}

export function asRecord(value: unknown): Record<string, unknown> | null {
  return value !== null && typeof value === 'object' && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : null;
}

/** Empty for what is no text. */
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** What a caught value says; empty when it says nothing. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : textOf(error);
}
