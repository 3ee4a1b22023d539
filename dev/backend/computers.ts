/** Sample computers for the security check: the result of each check. */
import type { SentCheckResult } from '../../contract/endpoints/securityCheck.ts';

type Finding = [status: SentCheckResult['status'], key: string, detail?: Record<string, unknown>, credit?: number];
type Findings = Record<string, Finding>;

const VERSION = 'Ubuntu 24.04.3 LTS';

const wellKept: Findings = {
  diskEncryption: ['passed', 'diskEncryptionOn'],
  osVersion: ['passed', 'osVersionLatest', { args: { version: VERSION } }],
  autoUpdates: ['passed', 'autoUpdatesOn', { args: { tool: 'unattended-upgrades' } }],
  firewall: ['passed', 'firewallOn', { args: { product: 'ufw' } }],
  lsm: ['passed', 'lsmAppArmor'],
  bootIntegrity: ['passed', 'bootIntegrityOn'],
  login: ['passed', 'loginOn'],
  screenLock: ['passed', 'screenLockAfter', { durations: { delay: 300 } }],
  proxy: ['passed', 'proxyNone'],
  wifi: ['passed', 'wifiSecured', { link: 'wifi' }],
  sharing: ['advisory', 'sharingServices', { lists: { services: ['ssh'] } }],
  biometrics: ['info', 'biometricsOff'],
  definitions: ['info', 'definitionsVersion', { args: { version: '2025.11' }, dates: { date: '2025-11-18' } }],
};

const neglected: Findings = {
  ...wellKept,
  osVersion: ['advisory', 'osVersionRecent', { args: { version: VERSION, date: '2025-11-12' } }],
  autoUpdates: ['advisory', 'autoUpdatesNotify'],
  firewall: ['warning', 'firewallOff'],
  screenLock: ['passed', 'screenLockLong', { durations: { delay: 3600 } }, 0.5],
  wifi: ['info', 'wifiNotOn', { link: 'ethernet' }],
  sharing: ['warning', 'sharingServices', { lists: { services: ['ssh', 'screenSharing', 'smb'] } }],
  bootIntegrity: ['unavailable', 'bootIntegrityUnknown'],
};

const open: Findings = {
  ...neglected,
  diskEncryption: ['warning', 'diskEncryptionOff'],
  osVersion: ['warning', 'osVersionEol', { args: { version: 'Ubuntu 20.04 LTS', date: '2025-05-31' } }],
  autoUpdates: ['warning', 'autoUpdatesOff'],
  login: ['warning', 'loginAuto'],
  screenLock: ['warning', 'screenLockOff'],
  wifi: ['warning', 'wifiOpen', { link: 'wifi' }],
  definitions: ['info', 'definitionsRulesOnly'],
};

const COMPUTERS = { wellKept, neglected, open };
export type Computer = keyof typeof COMPUTERS;

export const findingsOf = (computer: Computer): SentCheckResult[] =>
  Object.entries(COMPUTERS[computer]).map(([id, finding]) => sentResult(id, ...finding));

export function sentResult(id: string, ...[status, key, detail, credit]: Finding): SentCheckResult {
  return { id, status, detail: { key, ...detail }, ...(credit !== undefined && { credit }) };
}
