import type { BackendCall, BackendRecord, Sent } from '../../contract/index.ts';
import type { Backend } from '../services.ts';

/** Calls the backend on behalf of the host itself, by the names in `contract/endpoints.ts`. */
export function callBackend<Call extends BackendCall>(
  backend: Backend,
  call: Call,
  ...[sent]: Sent<Call>
): Promise<BackendRecord> {
  const [method, path] = call.split(' ');
  return backend.sendPythonRequest(
    path ? { action: 'http_request', method, path, ...sent } : { action: call, ...sent },
  );
}
