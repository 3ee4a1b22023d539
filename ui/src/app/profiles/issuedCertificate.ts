import { type Clock, delay } from '../clock.ts';
import { type Certificate, fetchNewCertificate } from '../vpn/profileRequests.ts';
import { type AccessProfileRecord, type AppVariables, accessProfiles } from '../vpn/startupSelection.ts';
import { findMatchingProfile } from './certificates.ts';

const POLL_MS = 1000;

interface Waiting<Startup> {
  clock: Clock;
  /** Reloads the start-up data. Resolves to null if that fails. */
  refresh: () => Promise<Startup | null>;
  isCurrent: () => boolean;
}

/** Requests a registered certificate until its profile exists. Resolves to null if the user stops waiting. */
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
