import { companyIcon, ENROLMENT_QR } from './pictures.ts';
import { type Account, type Call, type Profile, Refusal, textOf, type World } from './world.ts';

const GATEWAYS = ['Frankfurt', 'Madrid', 'New York'];

export function listAccounts({ store, disk }: World) {
  return { accounts: store.accounts.map((account) => ({ ...account, has_totp_qr: disk.exists(qrFile(account)) })) };
}

/** Any token enrols; "expired" is refused. */
export function enrol(world: World, { json }: Call) {
  const email = textOf(json.email);
  const company = textOf(json.company_name);
  if (!/^[^\s@/]+@[^\s@/]+$/.test(email) || !/^[\p{L}\d][\p{L}\d.-]*$/u.test(company)) {
    throw new Refusal(404, 'No Corvane server knows this email address and company.');
  }
  if (!textOf(json.enrollment_token) || json.enrollment_token === 'expired') {
    throw new Refusal(403, 'The enrollment token is not valid any more. Ask your administrator for a new one.');
  }
  const account = newAccount(email, company);
  const { store } = world;
  store.accounts = [...store.accounts.filter((other) => !isSame(other, account)), account];
  store.profiles = [...store.profiles.filter((profile) => !belongsTo(profile, account)), corvaneProfile(account, true)];
  world.disk.write(qrFile(account), ENROLMENT_QR, 'base64');
  activate(world, account);
  world.clock.after(600, () => world.push('vxrnetworksvpnstatus', { type: 'totp_qr', b64: ENROLMENT_QR }));
  return { enrolled: true };
}

export function switchAccount(world: World, { json }: Call) {
  activate(world, findAccount(world, json));
  return { ok: true };
}

export function removeAccount(world: World, { json }: Call) {
  const account = findAccount(world, json);
  const { store } = world;
  store.accounts = store.accounts.filter((other) => other !== account);
  store.profiles = store.profiles.filter((profile) => !belongsTo(profile, account));
  world.disk.remove(qrFile(account));
  saveAccounts(world);
  return { ok: true };
}

export function selectGateway(world: World, { json }: Call) {
  const account = findAccount(world, json);
  const gateway = textOf(json.gateway);
  if (!account.gateways.includes(gateway)) return { error: `${gateway} is not available.` };
  account.active_gateway = gateway;
  for (const profile of world.store.profiles) if (belongsTo(profile, account)) profile.gateway_name = gateway;
  saveAccounts(world);
  return { ok: true };
}

export const newAccount = (email: string, company: string, active = false): Account => ({
  email,
  company_name: company,
  device_id: 'LNX-7F3A20C4',
  active,
  revoked: false,
  ws_connected: active,
  ws_url: `wss://corvane.${company}.example/ws`,
  gateways: GATEWAYS,
  active_gateway: 'Frankfurt',
});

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

/** Writes what the host reads by itself: the account store and the companies' icons. */
export function saveAccounts({ store, disk }: World): void {
  disk.write('cnf/available_accounts.conf', store.accounts.map((account) => `${JSON.stringify(account)}\n`).join(''));
  for (const { company_name: company, email } of store.accounts) {
    disk.write(`icon/${company}/${email}/company.svg`, companyIcon(company));
  }
}

const isSame = (one: Account, other: Account) => one.email === other.email && one.company_name === other.company_name;
const belongsTo = (profile: Profile, account: Account) =>
  profile.licenseid === 'corvane' && profile.email === account.email && profile.companyid === account.company_name;
export const qrFile = ({ company_name: company, email, device_id: device }: Account) =>
  `qr/${company}/${email}/${device}.png`;

function activate(world: World, account: Account): void {
  const { store } = world;
  for (const other of store.accounts) {
    other.active = other === account;
    other.ws_connected = other.active;
  }
  store.selectedProfile = store.profiles.find((profile) => belongsTo(profile, account))?.profile ?? '';
  saveAccounts(world);
}

function findAccount({ store }: World, asked: Call['json']): Account {
  const found = store.accounts.find(
    (account) =>
      account.email === asked.email &&
      account.company_name === asked.company_name &&
      account.device_id === asked.device_id,
  );
  if (!found) throw new Refusal(404, 'This account is not on this computer.');
  return found;
}
