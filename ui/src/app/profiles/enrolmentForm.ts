import { t } from 'i18next';

/** The data by which a company's certificate server identifies a user. */
export interface EnrolmentForm {
  email: string;
  companyid: string;
  licenseid: string;
}

export const EMPTY_ENROLMENT: EnrolmentForm = { email: '', companyid: '', licenseid: '' };

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const LICENCE = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The error in a trimmed form; empty if the form is valid. */
export function enrolmentError({ email, companyid, licenseid }: EnrolmentForm): string {
  if (!email || !companyid || !licenseid) return t('shell.profiles.errors.required');
  if (!EMAIL.test(email)) return t('shell.profiles.errors.email');
  return LICENCE.test(licenseid) ? '' : t('shell.profiles.errors.license');
}

/** The error of a selected file; empty if it can be imported. */
export function profileFileError(file: File | null | undefined): string {
  if (!file) return t('shell.profiles.errors.file');
  return /\.ovpn$/i.test(file.name) ? '' : t('shell.profiles.errors.fileType');
}
