/** The user and profile that the client connects with, and their log. */
import type { NamedProfile, TunnelRequest } from '../../../../contract/endpoints/profiles.ts';
import { isTrueText } from '../plainText.ts';
import { cleanText, profileStem, withOvpnExtension } from './profileText.ts';
import {
  type AccessProfileRecord,
  type AppVariables,
  accessProfiles,
  type BootstrapSelection,
  type ConnectionLogRecord,
  isCorvane,
  isSameEnrolment,
  logsOfTunnel,
  type VpnIdentity,
} from './startupSelection.ts';

export interface ConnectionContext {
  /** The e-mail, company and licence are known. */
  hasIdentity: boolean;
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
  profileStem: string;
  isCorvaneProfile: boolean;
  hasMfa: boolean;
  /** The data for a connect request, or null if it is incomplete. */
  commandBasePayload: NamedProfile | null;
  /** The data for requests about details and logs, or null if it is incomplete. */
  connectionPayload: TunnelRequest | null;
  /** Identifies the user and profile. */
  key: string;
}

type Selection = Pick<BootstrapSelection, 'selectedProfile' | 'selectedIdentity'>;

export function buildConnectionContext(
  { selectedProfile: profile, selectedIdentity: identity }: Selection,
  appVariables: AppVariables | null,
): ConnectionContext {
  const email = cleanText(profile?.email || identity?.email);
  const companyid = cleanText(profile?.companyid || identity?.companyid);
  const licenseid = cleanText(profile?.licenseid || identity?.licenseid);
  const named = withOvpnExtension(cleanText(profile?.user || identity?.profile));
  const record = findAccessProfileRecord(accessProfiles(appVariables), identity, profileStem(named));
  const profileWithExt = named || withOvpnExtension(cleanText(record?.profile));
  const stem = profileStem(profileWithExt);
  const commonname = cleanText(profile?.commonname || identity?.commonname || record?.commonname);
  const name = cleanText(
    profile?.name ||
      profile?.display_name ||
      record?.name ||
      profileStem(identity?.profile) ||
      profileStem(profile?.user),
  );
  const hasIdentity = Boolean(email && companyid && licenseid);
  const who = { email, companyid, licenseid, commonname };
  return {
    hasIdentity,
    ...who,
    profileStem: stem,
    isCorvaneProfile: isCorvane(profile?.profile_type || record?.profile_type, licenseid),
    hasMfa: asksForMfa(record),
    commandBasePayload: hasIdentity && profileWithExt && commonname ? { ...who, name, profile: profileWithExt } : null,
    connectionPayload: hasIdentity && stem && commonname ? { ...who, user: stem } : null,
    key: [email, companyid, licenseid, commonname, stem].join('|'),
  };
}

/** `has_mfa` only counts if there is no `mfa`. */
export const asksForMfa = (profile: AccessProfileRecord | null): boolean =>
  isTrueText(profile?.mfa ?? profile?.has_mfa);

function findAccessProfileRecord(
  records: AccessProfileRecord[],
  identity: VpnIdentity | null,
  stem: string,
): AccessProfileRecord | null {
  if (!identity) return null;
  const own = records.filter((record) => isSameEnrolment(record, identity));
  return own.find((record) => stem && profileStem(record.profile) === stem) ?? own[0] ?? null;
}

export const findMatchingConnectionLog = (
  logs: ConnectionLogRecord[],
  context: ConnectionContext,
): ConnectionLogRecord | null => logsOfTunnel(logs, context).at(-1) ?? null;
