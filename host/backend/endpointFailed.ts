import type { EndpointResponse } from '../../contract/index.ts';

export function endpointFailed({ status, error }: Partial<EndpointResponse>): boolean {
  return Number(status) >= 400 || Boolean(error);
}
