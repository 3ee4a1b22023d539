import { type Clock, delay } from '../clock.ts';
import { type Certificate, fetchNewCertificate } from '../vpn/profileRequests.ts';
import { type AccessProfileRecord, type AppVariables, accessProfiles } from '../vpn/startupSelection.ts';
import { findMatchingProfile } from './certificates.ts';

const POLL_MS = 1000;

interface Waiting<Startup> {
  clock: Clock;
  /** Loads the start-up data anew; null when the page cannot. */
  refresh: () => Promise<Startup | null>;
  isCurrent: () => boolean;
}

/** Asks for a registered certificate until it has become a profile. Null when nobody waits any more. */
export async function awaitIssuedProfile<Startup extends { appVariables: AppVariables | null }>(
  target: Certificate,
  { clock, refresh, isCurrent }: Waiting<Startup>,
): Promise<{ record: AccessProfileRecord; startup: Startup } | null> {
  const look = async () => {
    const startup = await refresh();
    const record = startup && findMatchingProfile(accessProfiles(startup.appVariables), target);
    return record ? { record, startup } : null;
  };
  while (isCurrent()) {
    const found = (await look()) ?? ((await fetchNewCertificate(target)) === 'issued' ? await look() : null);
    if (found) return isCurrent() ? found : null;
    await delay(POLL_MS, clock);
  }
  return null;
}
