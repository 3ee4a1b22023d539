/** The certificates from which access profiles can be created. */
import { plainText } from '../plainText.ts';
import type { Certificate, CertificateRecord } from '../vpn/profileRequests.ts';
import { profileStem, withOvpnExtension } from '../vpn/profileText.ts';
import {
  type AccessProfileRecord,
  isSameEnrolment,
  type ProfileEntry,
  type QueryRow,
} from '../vpn/startupSelection.ts';
import { type AuthProvider, normalizeAuthProvider } from './authResult.ts';

export interface CertificateOption extends Certificate {
  key: string;
  label: string;
  source: 'automatic' | AuthProvider;
}

export function certificateOption(record: CertificateRecord, source: CertificateOption['source']): CertificateOption {
  const email = plainText(record.email);
  const companyid = plainText(record.companyid ?? record.company_id);
  const licenseid = plainText(record.licenseid ?? record.license_id);
  const commonname = plainText(record.commonname);
  const named = plainText(record.name) || commonname || email;
  const name = named || 'Profile';
  const profile = withOvpnExtension(plainText(record.profile) || name);
  return {
    key: [email.toLowerCase(), companyid, licenseid, commonname, profile, source].join('|'),
    label: named || 'Unnamed Certificate',
    source,
    email,
    companyid,
    licenseid,
    commonname,
    name,
    profile,
  };
}

const isEnrolled = ({ email, companyid, licenseid }: CertificateOption): boolean =>
  Boolean(email && companyid && licenseid);

export const localAdOptions = (records: CertificateRecord[]): CertificateOption[] =>
  records.map((record) => certificateOption(record, 'local-ad')).filter(isEnrolled);

export const queryProfileOptions = (rows: QueryRow[]): CertificateOption[] =>
  rows
    .map((row) => certificateOption(row, normalizeAuthProvider(row.auth_provider || row.provider)))
    .filter(isEnrolled);

export const isCertificateAdded = (profiles: AccessProfileRecord[], option: CertificateOption): boolean =>
  profiles.some(
    (profile) =>
      isSameEnrolment(profile, option) && (!option.commonname || plainText(profile.commonname) === option.commonname),
  );

/** The certificate that is preselected. */
export const firstNewCertificateKey = (options: CertificateOption[], profiles: AccessProfileRecord[]): string =>
  (options.find((option) => !isCertificateAdded(profiles, option)) ?? options[0])?.key ?? '';

/** The profile that was created from a certificate. */
export const findMatchingProfile = (
  profiles: AccessProfileRecord[],
  target: Certificate,
): AccessProfileRecord | undefined => {
  const stem = profileStem(target.profile || target.name);
  return profiles.find((profile) => {
    if (!isSameEnrolment(profile, target)) return false;
    if (target.commonname) return plainText(profile.commonname) === target.commonname;
    return stem !== '' && profileStem(profile.profile || profile.name) === stem;
  });
};

export const isSameProfileIdentity = (selected: ProfileEntry | null, target: Certificate): boolean =>
  selected !== null &&
  isSameEnrolment(selected, target) &&
  (!target.commonname || plainText(selected.commonname) === target.commonname) &&
  profileStem(selected.profile) === profileStem(target.profile || target.name);
