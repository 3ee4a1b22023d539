import type {
  AccessProfile,
  CertificateOwner,
  NamedProfile,
  ProfileCalls,
  ProfileIdentity,
  TunnelRequest,
} from '../../contract/endpoints/profiles.ts';
import { delay } from '../../ui/src/app/clock.ts';
import { ana, anaAtTheLab, corvaneProfile, support } from './accounts.ts';
import type { Routes, Scene } from './feature.ts';
import { ENROLMENT_QR } from './pictures.ts';
import { picture, Refusal, type World } from './world.ts';

export interface Certificate extends NamedProfile {
  mfa: boolean;
}
export interface Profile extends AccessProfile, Certificate {
  mfa: boolean;
  /** There is an enrolment QR code for it. */
  qr: boolean;
  /** It only connects after that code was shown. */
  scanFirst?: boolean;
}

/** How long the certificate server takes to issue a certificate. */
const ISSUING_MS = 4000;

/** The user's certificates on the company's certificate server. */
const certificates: Certificate[] = [
  certificate('Ana Ruiz - Laptop', 'ana-laptop', true),
  certificate('Ana Ruiz - Workstation', 'ana-workstation', false),
  certificate('Field office', 'field-office', false),
];

/** The first profile is selected. */
const profilesOf = (...all: Profile[]) => ({ all, selected: all[0]?.profile ?? '', certificates });

export const stored = () => profilesOf(corvaneProfile(ana));

/** Certificates that have been requested but not issued yet. */
export const running = (): { registrations: { certificate: Certificate; issuedAt: number }[] } => ({
  registrations: [],
});

export const scenes = {
  noAccount: { store: () => ({ profiles: profilesOf() }) },
  accounts: {
    store: () => ({
      profiles: profilesOf(corvaneProfile(ana), corvaneProfile(anaAtTheLab, true), corvaneProfile(support)),
    }),
  },
  mfa: { store: () => ({ profiles: profilesOf({ ...corvaneProfile(ana), mfa: true }) }) },
  qr: { store: () => ({ profiles: profilesOf({ ...corvaneProfile(ana), mfa: true, qr: true, scanFirst: true }) }) },
  profiles: {
    store: () => ({
      profiles: profilesOf(corvaneProfile(ana), ...certificates.map((one) => ({ ...newProfile(one), qr: one.mfa }))),
    }),
  },
} satisfies Record<string, Scene>;

const offerCertificates = async ({ store, clock }: World) => {
  await delay(800, clock);
  return store.profiles.certificates;
};

export const routes: Routes<ProfileCalls> = {
  'GET /get_main_app_variables'({ store }) {
    const { all, selected } = store.profiles;
    const current = all.find(({ profile }) => profile === selected);
    return {
      all_user_data: all.map(({ qr: _qr, scanFirst: _scanFirst, ...profile }) => ({
        ...profile,
        mfa: String(profile.mfa),
      })),
      edit_email: current ? [...Object.values(ownerOf(current)), current.profile].join('\n') : '',
      current_pxds_server: store.settings.certificateServer,
    };
  },

  'POST /change_company'({ store, running, clock }, { json }) {
    const { profiles } = store;
    if ('pre_reg' in json) {
      // The company and the licence are as the user entered them; the rest comes from the certificate server.
      const { pre_reg: _, preserve_current_selection: __, ...asked } = json;
      const known = profiles.certificates.find(({ commonname }) => commonname === asked.commonname);
      const certificate = { ...asked, commonname: asked.commonname ?? '', name: asked.name ?? '', mfa: !!known?.mfa };
      running.profiles.registrations.push({ certificate, issuedAt: clock.elapsed() + ISSUING_MS });
    } else if (profiles.all.some(({ profile }) => profile === json.profile)) {
      profiles.selected = json.profile;
    }
  },

  'POST /pxds_options': offerCertificates,
  'GET /has_local_ad_login': () => ({ status: true }),
  'GET /start_local_ad_auth': offerCertificates,

  'POST /import_file'(world, { files: [file] }) {
    const server = /^\s*remote\s+(\S+)/m.exec(atob(file?.data ?? ''))?.[1];
    if (!file || !server) throw new Refusal(400, 'This file is not an OpenVPN profile.');
    const name = profileStem(file.filename);
    const unknown = { email: 'None', companyid: 'None', licenseid: 'None', company_name: 'None' };
    addProfile(world, {
      ...newProfile({ ...unknown, commonname: name, name, profile: `${name}.ovpn`, mfa: false }),
      ...unknown,
      server,
    });
  },

  'POST /get_qrcode'(world, { json }) {
    if (!findProfile(world, json).qr) throw new Refusal(404, 'QR code not found for this profile.');
    return picture(ENROLMENT_QR);
  },
  'POST /delete_qrcode'(world, { json }) {
    findProfile(world, json).qr = false;
  },
};

export function fetchNewCertificate(world: World, asked: ProfileIdentity) {
  const { registrations } = world.running.profiles;
  const registration = registrations.find(({ certificate }) => certificate.profile === asked.profile);
  if (!registration || registration.issuedAt > world.clock.elapsed()) return { status: 'NO NEW CERT' };
  registrations.splice(registrations.indexOf(registration), 1);
  addProfile(world, { ...newProfile(registration.certificate), qr: registration.certificate.mfa });
  return { status: 'OK' };
}

export function deleteProfile({ store: { profiles } }: World, asked: ProfileIdentity) {
  profiles.all = profiles.all.filter(({ profile }) => profile !== asked.profile);
  if (profiles.selected === asked.profile) profiles.selected = profiles.all[0]?.profile ?? '';
  return { status: 'deleted' };
}

/** Finds the profile of a request, by its file name with or without the extension. */
export function findProfile({ store }: World, asked: ProfileIdentity | TunnelRequest): Profile {
  const stem = profileStem('profile' in asked ? asked.profile : asked.user);
  const found = store.profiles.all.find(({ profile }) => profileStem(profile) === stem);
  if (!found) throw new Refusal(404, 'This profile is not on this computer.');
  return found;
}

export const profileStem = (file: string) => file.replace(/\.(ovpn|log)$/i, '');

export const ownerOf = ({ email, companyid, licenseid, commonname }: CertificateOwner): CertificateOwner => ({
  email,
  companyid,
  licenseid,
  commonname,
});

const newProfile = (certificate: Certificate): Profile => ({
  ...certificate,
  server: '198.51.100.7',
  gateway_name: 'Head office',
  profile_type: 'legacy',
  company_name: 'Acme Industries',
  qr: false,
});

function addProfile({ store: { profiles } }: World, profile: Profile): void {
  profiles.all = [...profiles.all.filter((other) => other.profile !== profile.profile), profile];
}

function certificate(name: string, commonname: string, mfa: boolean): Certificate {
  return {
    email: ana.email,
    companyid: 'ACME-0417',
    licenseid: '3f0c9b52-7d1e-4c58-9a44-5e21c0d7ab16',
    commonname,
    name,
    profile: `${commonname}.ovpn`,
    mfa,
  };
}
