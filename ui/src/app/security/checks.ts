/** The checks of this computer, in the order in which they run and are shown. */
import type { ToolId } from '../../../../contract/index.ts';
import type { PageKey } from '../routes.ts';

/** Where the user can fix a problem: in the desktop's settings, in a tool, or on a page of the client. */
export type SecurityCheckAction =
  { kind: 'settings'; target: string } | { kind: 'tool'; tool: ToolId } | { kind: 'page'; page: PageKey };

interface SecurityCheckEntry {
  id: string;
  /** How much the check counts for the score. The weights of the group `settings` add up to 100. */
  weight: number;
  group: 'settings' | 'info' | 'malware';
  action: SecurityCheckAction | null;
}

const settings = (target: string) => ({ kind: 'settings', target }) as const;
const protectionRules = { kind: 'tool', tool: 'protection-rules' } as const;

export const SECURITY_CHECKS = [
  { id: 'diskEncryption', weight: 20, group: 'settings', action: null },
  { id: 'osVersion', weight: 22, group: 'settings', action: settings('windowsUpdate') },
  { id: 'autoUpdates', weight: 6, group: 'settings', action: settings('windowsUpdateOptions') },
  { id: 'firewall', weight: 8, group: 'settings', action: settings('firewall') },
  { id: 'lsm', weight: 7, group: 'settings', action: null },
  { id: 'bootIntegrity', weight: 5, group: 'settings', action: null },
  { id: 'login', weight: 8, group: 'settings', action: settings('signIn') },
  { id: 'screenLock', weight: 8, group: 'settings', action: settings('powerSleep') },
  { id: 'proxy', weight: 4, group: 'settings', action: settings('proxy') },
  { id: 'wifi', weight: 4, group: 'settings', action: settings('wifi') },
  { id: 'sharing', weight: 8, group: 'settings', action: settings('remoteDesktop') },
  { id: 'biometrics', weight: 0, group: 'info', action: settings('signIn') },
  { id: 'vpn', weight: 0, group: 'info', action: { kind: 'page', page: 'network' } },
  { id: 'realtime', weight: 0, group: 'info', action: protectionRules },
  { id: 'definitions', weight: 0, group: 'info', action: protectionRules },
  { id: 'appUpdate', weight: 0, group: 'info', action: { kind: 'page', page: 'settings' } },
  { id: 'malwareCheck', weight: 0, group: 'malware', action: { kind: 'tool', tool: 'pc-scan' } },
] as const satisfies readonly SecurityCheckEntry[];

export type CheckId = (typeof SECURITY_CHECKS)[number]['id'];

/** The check that evaluates the last PC scan. It is done by the page, not by the backend. */
export const MALWARE_CHECK_ID = 'malwareCheck';
export const CHECK_COUNT = SECURITY_CHECKS.length;

const idsIn = (...groups: SecurityCheckEntry['group'][]): readonly CheckId[] =>
  SECURITY_CHECKS.filter(({ group }) => groups.includes(group)).map(({ id }) => id);
export const SETTINGS_CHECK_IDS = idsIn('settings');
export const INFO_CHECK_IDS = idsIn('info');
/** The checks that the backend runs. */
export const RUN_CHECK_IDS = idsIn('settings', 'info');

const entries = new Map<unknown, SecurityCheckEntry>(SECURITY_CHECKS.map((entry) => [entry.id, entry]));

export const isCheckId = (id: unknown): id is CheckId => entries.has(id);
export const checkWeight = (id: string): number => entries.get(id)?.weight ?? 0;
export const isUnweightedCheck = (id: string): boolean => checkWeight(id) === 0;
export const securityCheckAction = (id: string): SecurityCheckAction | null => entries.get(id)?.action ?? null;
