import type { BackendCall, BackendRecord, Sent } from '../../contract/index.ts';
import type { Backend } from '../services.ts';

/** The host's own calls to the backend, by their names in the table. */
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
