import type { ZivraAccessState } from '../contract/index.ts';
import { recordOf, textOf } from './fields.ts';
import type { PageHandlers, Services } from './services.ts';

/**
 * Tells the tool windows which account the main window has selected. They read it from the assistant's
 * access, which hangs on the account; the assistant herself isn't there yet and shows as not set up.
 */
export function createActiveAccount({ broadcastToRenderer }: Services) {
  let access: ZivraAccessState = {
    accountKey: '',
    accountKnown: false,
    enabled: false,
    status: 'not_set_up',
    blocked: null,
    connections: [],
    defaultConnectionId: '',
    defaultModelId: '',
    zivraVersion: '',
  };

  return {
    handlers: {
      requests: { 'get-zivra-access': () => access },
      messages: {
        'report-active-account': (_from, account) => {
          const accountKey = accountKeyOf(account);
          if (access.accountKnown && access.accountKey === accountKey) return;
          access = { ...access, accountKey, accountKnown: true };
          broadcastToRenderer('zivra-access-changed', { ...access, ts: Date.now() });
        },
      },
    } satisfies PageHandlers,
  };
}

function accountKeyOf(account: unknown): string {
  const { email, company } = recordOf(account) ?? {};
  const parts = [email, company].map((part) => textOf(part).trim().toLowerCase());
  return parts.some(Boolean) ? parts.join('|') : '';
}
