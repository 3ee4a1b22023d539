import { corvaneProfile, newAccount } from './accounts.ts';
import { newProfile } from './profiles.ts';
import type { Rule } from './rules.ts';
import { NOTHING_NEWER } from './updates.ts';
import { type Certificate, localStamp, type Notification, type Profile, type Store } from './world.ts';

/** A state to start in: what differs from one account on a quiet day, and how requests are met there. */
interface Scene {
  store?: (now: number) => Partial<Store>;
  rules?: Rule[];
}

const ana = newAccount('ana.ruiz@acme.example', 'acme-industries', true);
const anaAtTheLab = newAccount('ana.ruiz@bluefin.example', 'bluefin-labs');
const support = newAccount('support+vpn@acme.example', 'acme-support');

const scenes = {
  account: {},
  noAccount: {
    store: () => ({ accounts: [], profiles: [], selectedProfile: '', notifications: [], lastScan: null }),
  },
  accounts: {
    store: () => ({
      accounts: [ana, anaAtTheLab, support],
      profiles: [corvaneProfile(ana), corvaneProfile(anaAtTheLab, true), corvaneProfile(support)],
    }),
  },
  mfa: { store: () => only({ ...corvaneProfile(ana), mfa: true }) },
  qr: { store: () => only({ ...corvaneProfile(ana), mfa: true, qr: true, scanFirst: true }) },
  profiles: {
    store: () => ({
      profiles: [corvaneProfile(ana), ...certificates.map((one) => ({ ...newProfile(one), qr: one.mfa }))],
    }),
  },
  busy: { store: (now: number) => ({ notifications: manyNotifications(now, 64) }) },
  update: { store: () => ({ offeredVersion: '1.1.0' }) },
  /** Every answer takes its time. */
  slow: { rules: [{ on: '*', delay: 4000 }] },
  silent: { rules: [{ on: '*', reply: 'silence' }] },
  crashing: { rules: [{ on: '*', reply: 'crash' }] },
  /** The backend runs, but nothing behind it can be reached. */
  failing: { rules: [{ on: '*', reply: { status: 503, body: { error: 'The company server cannot be reached.' } } }] },
} satisfies Record<string, Scene>;

export type SceneName = keyof typeof scenes;
export const isScene = (name: string): name is SceneName => Object.hasOwn(scenes, name);

/** A fresh copy of the scene. */
export function setScene(name: SceneName, now: number): { store: Store; rules: Rule[] } {
  const scene: Scene = scenes[name];
  return structuredClone({ store: { ...quietDay(now), ...scene.store?.(now) }, rules: scene.rules ?? [] });
}

const certificates: Certificate[] = [
  certificate('Ana Ruiz - Laptop', 'ana-laptop', true),
  certificate('Ana Ruiz - Workstation', 'ana-workstation', false),
  certificate('Field office', 'field-office', false),
];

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

const only = (profile: Profile) => ({ profiles: [profile], selectedProfile: profile.profile });

const quietDay = (now: number): Store => ({
  accounts: [ana],
  ...only(corvaneProfile(ana)),
  certificates,
  notifications: manyNotifications(now, 4),
  settings: {
    autoConnect: false,
    silentAutoConnect: false,
    adapter: 'tun',
    shareStatistics: true,
    usbPorts: 'enabled',
    admin: false,
    certificateServer: 'https://certificates.acme.example',
  },
  offeredVersion: NOTHING_NEWER,
  protection: { enrolled: true, realtime: true, threatsStopped: 3, since: new Date(now - 40 * DAY).toISOString() },
  lastScan: { finishedAt: new Date(now - 2 * DAY).toISOString(), filesScanned: 48_213, findingsCount: 0 },
  posture: { report: null, history: [] },
  toolEntries: {},
});

const DAY = 86_400_000;
const MESSAGES: [type: string, message: string][] = [
  ['info', 'A new access profile is available for you: Field office.'],
  ['success', 'Connection successful.'],
  ['warning', 'The gateway Madrid is under maintenance tonight from 22:00 to 23:30. Connections over it will end.'],
  ['error', 'Connection failed: the gateway did not answer.'],
  ['success', 'The protection rules are up to date.'],
];

/** Oldest first; the newest is some minutes old. */
function manyNotifications(now: number, count: number): Notification[] {
  return Array.from({ length: count }, (_, index) => {
    const [notification_type, message] = MESSAGES[index % MESSAGES.length] ?? ['info', ''];
    const age = 600_000 + (count - 1 - index) ** 2 * 2_700_000;
    return { id: index + 1, notification_type, message, date: localStamp(now - age) };
  });
}
