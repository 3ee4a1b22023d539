import { t } from 'i18next';

/** The data with which a company's certificate server knows its users. */
export interface EnrolmentForm {
  email: string;
  companyid: string;
  licenseid: string;
}

export const EMPTY_ENROLMENT: EnrolmentForm = { email: '', companyid: '', licenseid: '' };

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const LICENCE = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** What is wrong with a trimmed form; empty when it can be sent. */
export function enrolmentError({ email, companyid, licenseid }: EnrolmentForm): string {
  if (!email || !companyid || !licenseid) return t('shell.profiles.errors.required');
  if (!EMAIL.test(email)) return t('shell.profiles.errors.email');
  return LICENCE.test(licenseid) ? '' : t('shell.profiles.errors.license');
}

/** What is wrong with a chosen file; empty when it can be imported. */
export function profileFileError(file: File | null | undefined): string {
  if (!file) return t('shell.profiles.errors.file');
  return /\.ovpn$/i.test(file.name) ? '' : t('shell.profiles.errors.fileType');
}
