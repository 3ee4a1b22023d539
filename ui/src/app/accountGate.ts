/** If an account is required and there is none, only the pages for adding one are available. */
import { NETWORK_PAGE, type PageKey } from './routes.ts';

const GATE_OPEN_PAGES: readonly string[] = [NETWORK_PAGE, 'settings'];
const GATE_LOCKED_SECTIONS: readonly string[] = [
  'startup-auto-connect',
  'network-connection',
  'device-privacy-security',
];

interface AccountPresence {
  accountsLoaded: boolean;
  hasAccount: boolean;
}

/** If the accounts cannot be loaded, the last loaded ones count, or else what the host found on the disk. */
export function resolveAccountPresence(seen: {
  readNow: boolean;
  hasAccountNow: boolean;
  lastRead: { loaded: boolean; hasAccount: boolean };
  accountOnDisk: boolean | null;
}): AccountPresence {
  if (seen.readNow) return { accountsLoaded: true, hasAccount: seen.hasAccountNow };
  if (seen.lastRead.loaded) return { accountsLoaded: true, hasAccount: seen.lastRead.hasAccount };
  return { accountsLoaded: seen.accountOnDisk !== null, hasAccount: seen.accountOnDisk === true };
}

export const accountGateActive = (input: AccountPresence & { requiresAccount: boolean }): boolean =>
  input.requiresAccount && input.accountsLoaded && !input.hasAccount;

const isPageOpenUnderGate = (page: string): boolean => GATE_OPEN_PAGES.includes(page);

export const isPageLocked = (gateActive: boolean, page: string): boolean => gateActive && !isPageOpenUnderGate(page);

export const gatePage = (page: PageKey, gateActive: boolean): PageKey =>
  isPageLocked(gateActive, page) ? NETWORK_PAGE : page;

export const isSettingsSectionLocked = (gateActive: boolean, sectionId: string): boolean =>
  gateActive && GATE_LOCKED_SECTIONS.includes(sectionId);
