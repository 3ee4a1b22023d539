import { ENROLMENT_QR } from './pictures.ts';
import { type Call, type Certificate, type Profile, picture, Refusal, textOf, type World } from './world.ts';

/** How long the certificate server takes to issue a certificate. */
const ISSUING_MS = 4000;

export function appVariables({ store }: World) {
  const selected = store.profiles.find(({ profile }) => profile === store.selectedProfile);
  return {
    all_user_data: store.profiles.map(({ qr: _qr, scanFirst: _scanFirst, ...profile }) => ({
      ...profile,
      mfa: String(profile.mfa),
    })),
    edit_email: selected
      ? [selected.email, selected.companyid, selected.licenseid, selected.commonname, selected.profile].join('\n')
      : '',
    current_pxds_server: store.settings.certificateServer,
  };
}

/** Selects a profile, or registers for a certificate that becomes one. */
export function changeCompany(world: World, call: Call) {
  const { json } = call;
  if (json.pre_reg) {
    const certificate = certificateFrom(world, json);
    world.registrations.push({ certificate, issuedAt: world.clock.now() + ISSUING_MS });
    return { ok: true };
  }
  const chosen = world.store.profiles.find(({ profile }) => profile === json.profile);
  if (chosen) world.store.selectedProfile = chosen.profile;
  return { ok: true };
}

export function fetchNewCertificate(world: World, { json }: Call) {
  const registration = world.registrations.find(({ certificate }) => certificate.profile === json.profile);
  if (!registration || registration.issuedAt > world.clock.now()) return { status: 'NO NEW CERT' };
  world.registrations.splice(world.registrations.indexOf(registration), 1);
  addProfile(world, { ...newProfile(registration.certificate), qr: registration.certificate.mfa });
  return { status: 'OK' };
}

export function deleteProfile({ store }: World, { json }: Call) {
  store.profiles = store.profiles.filter(({ profile }) => profile !== json.profile);
  if (store.selectedProfile === json.profile) store.selectedProfile = store.profiles[0]?.profile ?? '';
  return { ok: true };
}

export function importProfile(world: World, { files }: Call) {
  const [file] = files;
  const server = /^\s*remote\s+(\S+)/m.exec(atob(file?.data ?? ''))?.[1];
  if (!file || !server) throw new Refusal(400, 'This file is not an OpenVPN profile.');
  const name = profileStem(file.filename);
  const unknown = { email: 'None', companyid: 'None', licenseid: 'None', company_name: 'None' };
  addProfile(world, {
    ...newProfile({ ...unknown, commonname: name, name, profile: `${name}.ovpn`, mfa: false }),
    ...unknown,
    server,
  });
  return { ok: true };
}

export const certificateOptions = ({ store }: World) => store.certificates;

export function readProfileQr(world: World, call: Call) {
  if (!findProfile(world, call).qr) throw new Refusal(404, 'QR code not found for this profile.');
  return picture(ENROLMENT_QR);
}

export function deleteProfileQr(world: World, call: Call) {
  findProfile(world, call).qr = false;
  return { ok: true };
}

/** The profile that a request names, by its file name or the stem of it. */
export function findProfile({ store }: World, { json }: Call): Profile {
  const stem = profileStem(textOf(json.profile || json.user));
  const found = store.profiles.find(({ profile }) => profileStem(profile) === stem);
  if (!found) throw new Refusal(404, 'This profile is not on this computer.');
  return found;
}

export const profileStem = (file: string) => file.replace(/\.(ovpn|log)$/i, '');

export const newProfile = (certificate: Certificate): Profile => ({
  ...certificate,
  server: '198.51.100.7',
  gateway_name: 'Head office',
  profile_type: 'legacy',
  company_name: 'Acme Industries',
  qr: false,
});

function addProfile({ store }: World, profile: Profile): void {
  store.profiles = [...store.profiles.filter((other) => other.profile !== profile.profile), profile];
}

/** The user's own words for the company and the licence, with what the certificate server knows of the rest. */
function certificateFrom({ store }: World, asked: Call['json']): Certificate {
  const known = store.certificates.find(({ commonname }) => commonname === asked.commonname);
  return {
    email: textOf(asked.email),
    companyid: textOf(asked.companyid),
    licenseid: textOf(asked.licenseid),
    commonname: textOf(asked.commonname),
    name: textOf(asked.name),
    profile: textOf(asked.profile),
    mfa: known?.mfa ?? false,
  };
}
