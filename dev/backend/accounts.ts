import type { Account, AccountCalls, AccountKey } from '../../contract/endpoints/accounts.ts';
import { delay } from '../../ui/src/app/clock.ts';
import type { Routes, Scene } from './feature.ts';
import { companyIcon, ENROLMENT_QR } from './pictures.ts';
import type { Profile } from './profiles.ts';
import { Refusal, type World } from './world.ts';

const GATEWAYS = ['Frankfurt', 'Madrid', 'New York'];

export const ana = newAccount('ana.ruiz@acme.example', 'acme-industries', true);
export const anaAtTheLab = newAccount('ana.ruiz@bluefin.example', 'bluefin-labs');
export const support = newAccount('support+vpn@acme.example', 'acme-support');

export const stored = () => [ana];

export const scenes = {
  account: {},
  noAccount: { store: () => ({ accounts: [] }) },
  accounts: { store: () => ({ accounts: [ana, anaAtTheLab, support] }) },
} satisfies Record<string, Scene>;

export const begin = saveAccounts;

export const routes: Routes<AccountCalls> = {
  'GET /available_accounts': ({ store, disk }) => ({
    accounts: store.accounts.map((account) => ({ ...account, has_totp_qr: disk.exists(qrFile(account)) })),
  }),

  /** Any token enrols; "expired" is refused. */
  async 'POST /client_login'(world, { json: { email, company_name: company, enrollment_token: token } }) {
    await delay(1200, world.clock);
    if (!/^[^\s@/]+@[^\s@/]+$/.test(email) || !/^[\p{L}\d][\p{L}\d.-]*$/u.test(company)) {
      throw new Refusal(404, 'No Corvane server knows this email address and company.');
    }
    if (!token || token === 'expired') {
      throw new Refusal(403, 'The enrollment token is not valid any more. Ask your administrator for a new one.');
    }
    const account = newAccount(email, company);
    const { accounts, profiles } = world.store;
    const isSame = (other: Account) => other.email === email && other.company_name === company;
    world.store.accounts = [...accounts.filter((other) => !isSame(other)), account];
    profiles.all = [...profiles.all.filter((profile) => !belongsTo(profile, account)), corvaneProfile(account, true)];
    world.disk.write(qrFile(account), ENROLMENT_QR, 'base64');
    activate(world, account);
    world.clock.after(600, () => world.push('vxrnetworksvpnstatus', { type: 'totp_qr', b64: ENROLMENT_QR }));
    return { enrolled: true };
  },

  async 'POST /switch_account'(world, { json }) {
    await delay(600, world.clock);
    activate(world, findAccount(world, json));
  },

  'POST /remove_account'(world, { json }) {
    const account = findAccount(world, json);
    const { store } = world;
    store.accounts = store.accounts.filter((other) => other !== account);
    store.profiles.all = store.profiles.all.filter((profile) => !belongsTo(profile, account));
    world.disk.remove(qrFile(account));
    saveAccounts(world);
  },

  'POST /select_gateway'(world, { json: { gateway, ...key } }) {
    const account = findAccount(world, key);
    if (!account.gateways.includes(gateway)) return { error: `${gateway} is not available.` };
    account.active_gateway = gateway;
    for (const profile of world.store.profiles.all) if (belongsTo(profile, account)) profile.gateway_name = gateway;
    saveAccounts(world);
  },
};

function newAccount(email: string, company: string, active = false): Account {
  return {
    email,
    company_name: company,
    device_id: 'LNX-7F3A20C4',
    active,
    revoked: false,
    ws_connected: active,
    ws_url: `wss://corvane.${company}.example/ws`,
    gateways: GATEWAYS,
    active_gateway: 'Frankfurt',
  };
}

/** The access profile that comes with an account of a Corvane server. */
export const corvaneProfile = (account: Account, mfa = false): Profile => ({
  email: account.email,
  companyid: account.company_name,
  licenseid: 'corvane',
  commonname: `${account.company_name}-${account.email.split('@')[0]}`,
  name: displayName(account.company_name),
  profile: `${account.company_name}-${account.email.split('@')[0]}.ovpn`,
  mfa,
  server: '203.0.113.20',
  gateway_name: account.active_gateway,
  profile_type: 'corvane',
  company_name: displayName(account.company_name),
  qr: mfa,
});

const displayName = (slug: string) => slug.replace(/(^|-)\p{L}/gu, (start) => start.replace('-', ' ').toUpperCase());

/** Writes the files that the host reads directly: the account store and the companies' icons. */
function saveAccounts({ store, disk, companyServer }: World): void {
  // The host tests whether this server can be reached.
  const ws_url = companyServer.replace('http', 'ws');
  const lines = store.accounts.map((account) => `${JSON.stringify({ ...account, ws_url })}\n`);
  disk.write('cnf/available_accounts.conf', lines.join(''));
  for (const { company_name: company, email } of store.accounts) {
    disk.write(`icon/${company}/${email}/company.svg`, companyIcon(company));
  }
}

const belongsTo = (profile: Profile, account: Account) =>
  profile.licenseid === 'corvane' && profile.email === account.email && profile.companyid === account.company_name;
const qrFile = ({ company_name: company, email, device_id: device }: Account) => `qr/${company}/${email}/${device}.png`;

function activate(world: World, account: Account): void {
  const { accounts, profiles } = world.store;
  for (const other of accounts) {
    other.active = other === account;
    other.ws_connected = other.active;
  }
  profiles.selected = profiles.all.find((profile) => belongsTo(profile, account))?.profile ?? '';
  saveAccounts(world);
}

function findAccount({ store }: World, { email, company_name: company, device_id: device }: AccountKey): Account {
  const found = store.accounts.find(
    (account) => account.email === email && account.company_name === company && account.device_id === device,
  );
  if (!found) throw new Refusal(404, 'This account is not on this computer.');
  return found;
}
