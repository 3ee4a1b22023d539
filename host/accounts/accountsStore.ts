import { recordOf } from '../fields.ts';

/** The backend keeps its accounts as one JSON record a line; a line that it still writes holds none yet. */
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

/** The company's server for the account in use; empty when there is none. */
export function activeServerUrl(content: string): string {
  const account = readAccountsStore(content).find(({ active, revoked }) => active === true && revoked !== true);
  return typeof account?.ws_url === 'string' ? account.ws_url : '';
}
