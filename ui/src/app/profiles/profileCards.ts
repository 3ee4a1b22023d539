/** The access profiles, as they are shown in the list. */
import { t } from 'i18next';
import type { ProfileIdentity } from '../../../../contract/endpoints/profiles.ts';
import { shownName } from '../../../../contract/index.ts';
import { plainText } from '../plainText.ts';
import { asksForMfa } from '../vpn/connectionContext.ts';
import { type AccessProfileRecord, isSameEnrolment, type ProfileEntry, profileNames } from '../vpn/startupSelection.ts';

export interface ProfileCard {
  key: string;
  displayName: string;
  /** The e-mail address, or a description if there is none. */
  email: string;
  company: string;
  gatewayName: string;
  server: string;
  isSelected: boolean;
  isDefault: boolean;
  hasMfa: boolean;
  /** Identifies the profile in requests. Unknown values are "None", as in the backend. */
  identity: ProfileIdentity;
  profileType: string;
}

const known = (value: unknown): string => (plainText(value) === 'None' ? '' : plainText(value));
const orNone = (value: unknown): string => plainText(value) || 'None';

const SECURITY_IDENTIFIER = /^S-\d-\d+(-\d+)+$/i;

/** Local directory accounts have a security identifier in place of an e-mail address. */
const profileEmailLabel = (email: string): string =>
  SECURITY_IDENTIFIER.test(email) ? t('shell.profiles.localDirectory') : email;

/** In the backend's order, but with the selected profile first. */
export function buildProfileCards(records: AccessProfileRecord[], selected: ProfileEntry | null): ProfileCard[] {
  const names = profileNames(records);
  const cards = records.map((record, index): ProfileCard => {
    const identity = {
      email: orNone(record.email),
      companyid: orNone(record.companyid),
      licenseid: orNone(record.licenseid),
      commonname: orNone(record.commonname),
      profile: plainText(record.profile),
    };
    return {
      key: [identity.email.toLowerCase(), ...Object.values(identity).slice(1), index].join('|'),
      displayName: shownName(names[index] ?? ''),
      email: profileEmailLabel(known(record.email)) || t('shell.profiles.imported'),
      company: known(record.company_name),
      gatewayName: plainText(record.gateway_name),
      server: plainText(record.server),
      isSelected: selected !== null && isProfile(selected, record),
      isDefault: index === 0,
      hasMfa: asksForMfa(record),
      identity,
      profileType: plainText(record.profile_type) || 'legacy',
    };
  });
  return [...cards.filter((card) => card.isSelected), ...cards.filter((card) => !card.isSelected)];
}

const isProfile = (selected: ProfileEntry, record: AccessProfileRecord): boolean =>
  isSameEnrolment(selected, record) && plainText(selected.profile) === plainText(record.profile);
