import type { EndpointResponse, UploadFilePart } from '../backend.ts';

/** The owner of a certificate; every field of an imported profile is "None". */
export interface CertificateOwner {
  email: string;
  companyid: string;
  licenseid: string;
  commonname: string;
}

export interface ProfileIdentity extends CertificateOwner {
  /** File name, with ".ovpn". */
  profile: string;
}
export interface NamedProfile extends ProfileIdentity {
  name: string;
}

export interface AccessProfile extends NamedProfile {
  server: string;
  gateway_name: string;
  /** "corvane" for a profile of the company's Corvane server. */
  profile_type: string;
  company_name: string;
  /** Connecting requires an MFA code. */
  mfa: string | boolean;
  has_mfa?: string | boolean;
}

/** Identifies a profile; `user` is its file name without the extension. */
export interface TunnelRequest extends CertificateOwner {
  user: string;
}

export interface AppVariables {
  all_user_data: AccessProfile[];
  /** The identity that the backend last selected, one field per line. */
  edit_email: string;
  current_pxds_server: string;
}

/** Selects a profile, or registers for a certificate that becomes one. */
type CompanyChange = Omit<NamedProfile, 'commonname' | 'name'> & { commonname: string | null; name?: string } & (
    | { change_company: true }
    | { pre_reg: true; preserve_current_selection: boolean }
  );

export interface ProfileCalls {
  'GET /get_main_app_variables': () => AppVariables;
  'POST /change_company': (sent: { json: CompanyChange }) => void;
  'POST /pxds_options': (sent: { json: Omit<CertificateOwner, 'commonname'> }) => NamedProfile[];
  'POST /import_file': (sent: { files: UploadFilePart[] }) => void;
  /** The MFA enrolment code of a profile, as a picture. */
  'POST /get_qrcode': (sent: { json: TunnelRequest }) => EndpointResponse;
  'POST /delete_qrcode': (sent: { json: TunnelRequest }) => void;
  'GET /has_local_ad_login': () => { status: boolean };
  'GET /start_local_ad_auth': () => NamedProfile[];
}
