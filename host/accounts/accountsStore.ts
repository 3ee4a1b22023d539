import { recordOf } from '../fields.ts';

/** The backend stores one account per line, as JSON. The last line may be incomplete while it is being written. */
export function readAccountsStore(content: string): Record<string, unknown>[] {
  return content.split('\n').flatMap((line) => {
    try {
      const account = recordOf(JSON.parse(line));
      return account ? [account] : [];
    } catch {
      return [];
    }
  });
}

/** The address of the company's server for the active account; empty without one. */
export function activeAccountServerUrl(content: string): string {
  const account = readAccountsStore(content).find(({ active, revoked }) => active === true && revoked !== true);
  return typeof account?.ws_url === 'string' ? account.ws_url : '';
}
