/** How pages reach the backend. Each helper reports failure in its own way; see the end of each. */
import type { EndpointRequest, EndpointResponse, UploadFilePart } from '../../../contract/index.ts';
import { bridgeFunction } from './bridge.ts';

export interface EndpointOptions {
  method?: string;
  headers?: Record<string, string>;
  query?: Record<string, string>;
  json?: unknown;
  form?: Record<string, string>;
  files?: UploadFilePart[];
}

/** Carried by every backend call except those under /widgets/, /posture/, /rdp/ and /term/. */
export async function secretHeaders(): Promise<Record<string, string>> {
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
  if (response.body_type === 'text') return typeof response.body === 'string' ? response.body : '';
  return response.body ?? null;
}

/** The whole answer, its body decoded, whatever its status. Throws only when the call itself fails. */
export async function fetchEndpointResponse(path: string, options?: EndpointOptions): Promise<EndpointResponse> {
  const send = bridgeFunction('requestEndpoint', 'The endpoint bridge is unavailable.');
  const response = await send(buildEndpointRequest(path, options));
  return { ...response, body: readEndpointBody(response) };
}

/** The decoded body; throws the backend's own words when the answer is a failure. */
export async function fetchEndpoint<Body = unknown>(path: string, options?: EndpointOptions): Promise<Body> {
  const response = await fetchEndpointResponse(path, options);
  if (response.ok !== true) throw new Error(failureText(response.body));
  return response.body as Body;
}

function failureText(body: unknown): string {
  if (typeof body === 'string') return body;
  const { error, message } = asRecord(body) ?? {};
  return String(error || message || 'Request failed.');
}

export interface EndpointResult {
  ok?: boolean;
  error?: string;
  [field: string]: unknown;
}

/** A record that says itself whether the call succeeded. Never throws. */
export async function fetchEndpointResult(path: string, options?: EndpointOptions): Promise<EndpointResult> {
  try {
    const response = await fetchEndpointResponse(path, options);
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

/** What a caught value says; empty when it says nothing. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : typeof error === 'string' ? error : '';
}
