/** Which access profile the client starts with, and what a directory sign-in left to do. */
import type { AccessProfile } from '../../../../contract/endpoints/profiles.ts';
import type { ConnectionLog } from '../../../../contract/endpoints/tunnel.ts';
import type { AnswerTo } from '../../../../contract/index.ts';
import { asRecord } from '../requests.ts';
import { cleanLowerText, cleanText, profileStem } from './profileText.ts';

export type AppVariables = AnswerTo<'GET /get_main_app_variables'>;
/** Imported profiles have the e-mail "None". */
export type AccessProfileRecord = Partial<AccessProfile>;
export type ConnectionLogRecord = Partial<ConnectionLog>;

export interface VpnIdentity {
  email: string | null;
  companyid: string | null;
  licenseid: string | null;
  commonname: string | null;
  profile: string | null;
}

export interface ProfileEntry {
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
  /** The profile's file name, as `profile`. */
  user: string;
  profile: string;
  name: string;
  /** Told apart from profiles of the same name by its number. */
  display_name: string;
  display_name_with_ip: string;
  server: string | null;
  gateway_name: string;
  profile_type: string;
}

/** Parameter name -> its values, in order. */
export type WindowQuery = Record<string, string[]>;
export type QueryRow = Record<string, string>;
export type QueryAction = 'none' | 'choose-profile' | 'add-profile-no-options';

export interface BootstrapConnection {
  status: string;
  matchedLog: ConnectionLogRecord | null;
  matchedCount: number;
  hasAnyLogs: boolean;
}

export interface BootstrapSelection {
  queryAction: QueryAction;
  queryProfiles: QueryRow[];
  selectedProfile: ProfileEntry | null;
  selectedIdentity: VpnIdentity | null;
  effectiveEditEmail: string;
  selectionSource: 'edit_email' | 'first_user_fallback' | 'imported_first_profile_fallback' | 'none';
  connection: BootstrapConnection;
}

export function resolveBootstrapSelection(
  appVariables: unknown,
  logs: unknown,
  windowQuery: WindowQuery,
): BootstrapSelection {
  const records = accessProfiles(appVariables);
  const { selectedProfile, selectionSource, effectiveEditEmail } = selectProfile(records, editEmail(appVariables));
  const selectedIdentity = selectedProfile ? identityOfEntry(selectedProfile) : parseIdentityText(effectiveEditEmail);
  const { action, profiles } = readProfileQuery(windowQuery);
  return {
    queryAction: action,
    queryProfiles: profiles,
    selectedProfile,
    selectedIdentity,
    effectiveEditEmail,
    selectionSource,
    connection: matchConnectionLog(recordsOf(logs), selectedProfile, selectedIdentity),
  };
}

/** The profiles in the backend's order; the first is the default one. */
export const accessProfiles = (appVariables: unknown): AccessProfileRecord[] =>
  recordsOf(asRecord(appVariables)?.all_user_data);

const recordsOf = <T>(list: unknown): T[] =>
  Array.isArray(list) ? list.filter((item) => asRecord(item) !== null) : [];

function editEmail(appVariables: unknown): string {
  const text = asRecord(appVariables)?.edit_email;
  return typeof text === 'string' ? text : '';
}

type Selection = Pick<BootstrapSelection, 'selectedProfile' | 'selectionSource' | 'effectiveEditEmail'>;

function selectProfile(records: AccessProfileRecord[], edited: string): Selection {
  const found = findProfileForIdentity(records, edited);
  if (found) return { selectedProfile: found, selectionSource: 'edit_email', effectiveEditEmail: edited };

  const first = firstProfileIdentity(records);
  if (!first) return { selectedProfile: null, selectionSource: 'none', effectiveEditEmail: edited };

  // A text that differs from a known profile only in case, blanks or encoding selects nothing: taking
  // the first profile instead would connect the user somewhere else without a word.
  const known = hasProfileForIdentity(records, parseIdentityText(edited));
  const imported = cleanText(first.email) === 'None';
  if (known && !imported) return { selectedProfile: null, selectionSource: 'none', effectiveEditEmail: edited };

  const firstText = identityText(first);
  const fallback = findProfileForIdentity(records, firstText);
  const source = known ? 'imported_first_profile_fallback' : 'first_user_fallback';
  return {
    selectedProfile: fallback,
    selectionSource: fallback ? source : 'none',
    effectiveEditEmail: firstText,
  };
}

/** Five lines: e-mail, company ID, licence ID, common name, profile. */
export const identityText = (identity: VpnIdentity | null): string =>
  identity
    ? [identity.email, identity.companyid, identity.licenseid, identity.commonname, identity.profile]
        .map((field) => field ?? '')
        .join('\n')
    : '';

export function parseIdentityText(text: unknown): VpnIdentity {
  const lines = typeof text === 'string' ? text.split('\n').map((line) => line.replaceAll('\r', '')) : [];
  const line = (number: number) => lines[number - 1] || null;
  // An older form has the profile in the fourth line and the common name in the sixth.
  const older = line(4)?.toLowerCase().endsWith('.ovpn') ?? false;
  return {
    email: line(1),
    companyid: line(2),
    licenseid: line(3),
    commonname: older ? line(6) : line(4),
    profile: older ? line(4) : line(5),
  };
}

export function firstProfileIdentity(records: AccessProfileRecord[]): VpnIdentity | null {
  const first = records[0];
  if (!first) return null;
  return {
    email: first.email ?? '',
    companyid: first.companyid ?? '',
    licenseid: first.licenseid ?? '',
    commonname: first.commonname ?? null,
    profile: first.profile ?? null,
  };
}

const identityOfEntry = ({ email, companyid, licenseid, commonname, user }: ProfileEntry): VpnIdentity => ({
  email,
  companyid,
  licenseid,
  commonname,
  profile: user,
});

/** Names with their number from the second of the same name on: Office, office(2). */
export function numberedNames(names: string[]): string[] {
  const seen = new Map<string, number>();
  return names.map((name) => {
    const count = (seen.get(name.toLowerCase()) ?? 0) + 1;
    seen.set(name.toLowerCase(), count);
    return count > 1 ? `${name}(${count})` : name;
  });
}

export function buildProfileList(records: AccessProfileRecord[]): ProfileEntry[] {
  const names = numberedNames(
    records.map((record) => cleanText(record.name) || profileStem(record.profile) || 'Profile'),
  );
  return records.map((record, index) => {
    const display = names[index] ?? '';
    const server = cleanText(record.server);
    return {
      email: record.email ?? '',
      companyid: record.companyid ?? '',
      licenseid: record.licenseid ?? '',
      commonname: record.commonname ?? '',
      user: record.profile ?? '',
      profile: record.profile ?? '',
      name: cleanText(record.name),
      display_name: display,
      display_name_with_ip: server ? `${display} - ${server}` : display,
      server: record.server ?? null,
      gateway_name: cleanText(record.gateway_name),
      profile_type: cleanText(record.profile_type),
    };
  });
}

/** To the letter, as the backend wrote it. */
export function findProfileForIdentity(records: AccessProfileRecord[], text: string): ProfileEntry | null {
  const wanted = parseIdentityText(text);
  const matches = (entry: ProfileEntry) => {
    if (entry.email !== (wanted.email ?? '')) return false;
    if (entry.companyid !== (wanted.companyid ?? '') || entry.licenseid !== (wanted.licenseid ?? '')) return false;
    if (entry.email === 'None') return entry.user === (wanted.profile ?? '');
    return wanted.commonname === null || entry.commonname === wanted.commonname;
  };
  return buildProfileList(records).find(matches) ?? null;
}

/** Looser than `findProfileForIdentity`: letter case, blanks and encoding may differ. */
export const hasProfileForIdentity = (records: AccessProfileRecord[], identity: VpnIdentity | null): boolean =>
  identity !== null &&
  records.some((record) => {
    if (cleanLowerText(record.email) !== cleanLowerText(identity.email)) return false;
    if (!sameEnrolment(record, identity)) return false;
    if (identity.commonname) return cleanText(record.commonname) === cleanText(identity.commonname);
    return !identity.profile || cleanText(record.profile) === cleanText(identity.profile);
  });

interface Enrolment {
  companyid?: string | null;
  licenseid?: string | null;
}
export const sameEnrolment = (a: Enrolment, b: Enrolment): boolean =>
  cleanText(a.companyid) === cleanText(b.companyid) && cleanText(a.licenseid) === cleanText(b.licenseid);

/** One row for each certificate; a parameter given fewer times repeats its first value. */
export function profileQueryRows(query: WindowQuery): QueryRow[] {
  const length = Math.max(0, ...Object.values(query).map((values) => values.length));
  return Array.from({ length }, (_, row) =>
    Object.fromEntries(Object.entries(query).map(([name, values]) => [name, values[row] ?? values[0] ?? ''])),
  );
}

export function readProfileQuery(query: WindowQuery): { action: QueryAction; profiles: QueryRow[] } {
  const emails = query.email ?? [];
  if (emails.length > 0 && emails.every((email) => ['', 'none'].includes(cleanLowerText(email)))) {
    return { action: 'add-profile-no-options', profiles: [] };
  }
  const profiles = profileQueryRows(query);
  return { action: profiles.length > 0 ? 'choose-profile' : 'none', profiles };
}

/** The last log of the selected profile. The network runtime has a rule of its own for its polls. */
export function matchConnectionLog(
  logs: ConnectionLogRecord[],
  selected: ProfileEntry | null,
  identity: VpnIdentity | null,
): BootstrapConnection {
  const corvane =
    cleanLowerText(selected?.profile_type) === 'corvane' ||
    cleanLowerText(selected?.licenseid || identity?.licenseid) === 'corvane';
  const stem = profileStem(selected?.user || identity?.profile);
  const commonname = cleanText(selected?.commonname || identity?.commonname || stem);

  const matches = (log: ConnectionLogRecord) => {
    if (!identity || cleanLowerText(log.email) !== cleanLowerText(identity.email)) return false;
    if (corvane) return !commonname || commonname === cleanText(log.commonname || profileStem(log.user));
    return sameEnrolment(log, identity) && (!stem || profileStem(log.user) === stem);
  };
  const known = cleanText(identity?.email) && cleanText(identity?.companyid) && cleanText(identity?.licenseid);
  const matched = known ? logs.filter(matches) : [];
  const matchedLog = matched.at(-1) ?? null;
  return {
    status: (cleanText(matchedLog?.connection) || 'DISCONNECTED').toUpperCase(),
    matchedLog,
    matchedCount: matched.length,
    hasAnyLogs: logs.length > 0,
  };
}
