/** The reasons why a tool can be locked. */
import type { TFunction } from 'i18next';
import type { ConnectionTone, ZivraStatus } from '../../../../contract/index.ts';
import type { TextKey } from '../i18n.ts';

/** What a tool needs before it can be used. */
export interface ToolNeeds {
  requiresAccount?: boolean;
  requiresZivraPolicy?: boolean;
  requiresConnection?: boolean;
}

/** Which of these needs are met. */
export interface ToolAccess {
  hasAccount: boolean;
  connection: ConnectionTone;
  zivraEnabled: boolean;
  /** Why the assistant is not enabled. If this is missing, the company's policy is given as the reason. */
  zivraStatus?: ZivraStatus;
}

export type ZivraLockReason = 'policy' | 'checking' | 'unanswered' | 'notSetUp';
type ToolLockReason = 'account' | 'connection' | ZivraLockReason;

const ZIVRA_STATUS_LOCKS: Partial<Record<ZivraStatus, ZivraLockReason>> = {
  checking: 'checking',
  unanswered: 'unanswered',
  not_set_up: 'notSetUp',
};
export const zivraLockReason = (status?: ZivraStatus): ZivraLockReason =>
  (status && ZIVRA_STATUS_LOCKS[status]) ?? 'policy';

/** The first need that is not met, or null. */
export function toolLockReason(tool: ToolNeeds, access: ToolAccess): ToolLockReason | null {
  if (tool.requiresAccount && !access.hasAccount) return 'account';
  if (tool.requiresZivraPolicy && !access.zivraEnabled) return zivraLockReason(access.zivraStatus);
  if (tool.requiresConnection && access.connection !== 'connected') return 'connection';
  return null;
}

export const toolLockLabel = (t: TFunction, reason: ToolLockReason): string => t(`tools.lock.${reason}`);

const LOCK_SENTENCES: Record<Exclude<ToolLockReason, 'connection'>, TextKey> = {
  account: 'tools.status.needsAccount',
  policy: 'tools.status.zivraLocked',
  checking: 'tools.status.zivraChecking',
  unanswered: 'tools.status.zivraUnanswered',
  notSetUp: 'tools.status.zivraNotSetUp',
};

export function toolLockStatusText(t: TFunction, reason: ToolLockReason, toolId: string): string {
  if (reason !== 'connection') return t(LOCK_SENTENCES[reason]);
  return toolId === 'rdp' ? t('tools.status.remoteOffline') : t('tools.status.needsVPN');
}
