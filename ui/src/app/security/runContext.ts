/** Information that the backend needs for a check, and cannot find out itself. */
import type { SecurityRunContext } from '../../../../contract/endpoints/securityCheck.ts';
import { type Clock, isRecent } from '../clock.ts';
import { plainText } from '../plainText.ts';
import { checkForUpdate } from '../updates/updateRequests.ts';
import { isNewerVersion, readAppVersion } from '../updates/version.ts';

const UPDATE_CHECK_CACHE_MS = 3_600_000;

export const unknownContext = (corvaneConnected: boolean): SecurityRunContext => ({
  corvaneConnected,
  appUpdate: { state: 'unknown', newest: '' },
  appVersion: '',
});

/** The returned function never rejects. Missing information is marked as unknown. */
export function createRunContext(clock: Clock): (corvaneConnected: boolean) => Promise<SecurityRunContext> {
  let last = { at: Number.NEGATIVE_INFINITY, version: '' };

  async function newestAppVersion(): Promise<string> {
    if (isRecent(last.at, UPDATE_CHECK_CACHE_MS, clock.now())) return last.version;
    const version = await checkForUpdate({ quick: true }).then(
      (reply) => plainText(reply.version),
      () => '',
    );
    last = { at: clock.now(), version };
    return version;
  }

  return async (corvaneConnected) => {
    const [own, newest] = await Promise.all([readAppVersion().catch(() => ''), newestAppVersion()]);
    const appVersion = own === 'Unknown' ? '' : own;
    if (!appVersion || !newest) return { ...unknownContext(corvaneConnected), appVersion };
    const state = isNewerVersion(newest, appVersion) ? 'available' : 'upToDate';
    return { corvaneConnected, appUpdate: { state, newest }, appVersion };
  };
}
