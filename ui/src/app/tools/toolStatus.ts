/** The status line of each tool, and the banner above the tools. */
import type { TFunction } from 'i18next';
import type { ToolId } from '../../../../contract/index.ts';
import { counted } from '../counted.ts';
import type { TextKey } from '../i18n.ts';
import { formatShortDate } from '../kit/dates.ts';
import type { PcScanStatus } from './pc-scan/pcScanRequests.ts';
import type { ProtectionStats } from './protection-rules/protectionRulesRequests.ts';
import { type ToolAccess, toolLockStatusText, zivraLockReason } from './toolLocks.ts';
import type { ToolRegistryEntry } from './toolRegistry.ts';
import type { ZivraAccess } from './zivra/useZivraAccess.ts';
import { zivraBlockText } from './zivra/zivraErrors.ts';

/** An answer of the backend, or its failure. */
export type Answer<T> = T | { error: true };

type ScanMoment = Pick<PcScanStatus, 'state' | 'finishedAt'>;

export interface ToolStatuses {
  'password-vault'?: Answer<{ count: number }>;
  'secure-notes'?: Answer<{ count: number }>;
  'protection-rules'?: Answer<{ enrolled: boolean; on: boolean }>;
  'protection-stats'?: Answer<ProtectionStats>;
  'pc-scan'?: Answer<ScanMoment>;
}

export const hasFailed = (answer?: Answer<object>): boolean => answer !== undefined && 'error' in answer;
/** Null if the answer is missing or a failure. */
export const read = <T extends object>(answer?: Answer<T>): T | null =>
  answer && !('error' in answer) ? answer : null;

interface ToolStatusLine {
  text: string;
  tone: '' | 'accent' | 'warn';
}

const NOTHING: ToolStatusLine = { text: '', tone: '' };

/** The tools whose status never changes. */
const FIXED_LINES = {
  'link-inspector': 'tools.status.linkInspector',
  'file-encryption': 'tools.status.fileEncryption',
  'file-integrity': 'tools.status.fileIntegrity',
  'tls-inspector': 'tools.status.tlsInspector',
  'network-diagnostics': 'tools.status.networkDiagnostics',
} satisfies Partial<Record<ToolId, TextKey>>;

export interface ToolSituation extends ToolAccess {
  statuses: ToolStatuses;
  zivraBlocked: ZivraAccess['blocked'];
}

export function toolStatusLine(t: TFunction, tool: ToolRegistryEntry, situation: ToolSituation): ToolStatusLine {
  const { statuses, hasAccount, connection } = situation;
  if (tool.requiresAccount && !hasAccount) return { text: t('tools.status.needsAccount'), tone: '' };
  const isConnected = connection === 'connected';
  switch (tool.id) {
    case 'password-vault':
      return countLine(read(statuses['password-vault']), (count) =>
        count > 0 ? t('tools.status.vaultCount', counted(count)) : t('tools.status.vaultEmpty'),
      );
    case 'secure-notes':
      return countLine(read(statuses['secure-notes']), (count) =>
        count > 0 ? t('tools.status.notesCount', counted(count)) : t('tools.status.notesEmpty'),
      );
    case 'protection-rules':
      return rulesLine(t, statuses['protection-rules']);
    case 'pc-scan':
      return scanLine(t, read(statuses['pc-scan']));
    case 'file-transfer':
      return isConnected
        ? { text: t('tools.status.fileTransferReady'), tone: 'accent' }
        : { text: toolLockStatusText(t, 'connection', tool.id), tone: '' };
    case 'rdp':
      return {
        text: isConnected ? t('tools.status.remoteReady') : toolLockStatusText(t, 'connection', tool.id),
        tone: '',
      };
    case 'zivra':
      return zivraLine(t, situation);
    default:
      return { text: t(FIXED_LINES[tool.id]), tone: '' };
  }
}

const countLine = (entries: { count: number } | null, words: (count: number) => string): ToolStatusLine =>
  entries ? { text: words(entries.count), tone: '' } : NOTHING;

function rulesLine(t: TFunction, answer: ToolStatuses['protection-rules']): ToolStatusLine {
  if (!answer) return NOTHING;
  const rules = read(answer);
  if (!rules) return { text: t('tools.status.unavailable'), tone: '' };
  if (!rules.enrolled) return { text: t('tools.status.rulesSignIn'), tone: 'warn' };
  return rules.on
    ? { text: t('tools.status.rulesOn'), tone: 'accent' }
    : { text: t('tools.status.rulesOff'), tone: 'warn' };
}

function scanLine(t: TFunction, scan: ScanMoment | null): ToolStatusLine {
  if (!scan) return NOTHING;
  if (scan.state === 'running') return { text: t('tools.status.scanRunning'), tone: 'accent' };
  const date = formatShortDate(scan.finishedAt);
  return { text: date ? t('tools.status.scanLast', { date }) : t('tools.status.scanNever'), tone: '' };
}

function zivraLine(t: TFunction, { zivraEnabled, zivraStatus, zivraBlocked }: ToolSituation): ToolStatusLine {
  if (!zivraEnabled) return { text: toolLockStatusText(t, zivraLockReason(zivraStatus), 'zivra'), tone: '' };
  if (!zivraBlocked) return { text: t('tools.status.zivra'), tone: '' };
  return { text: zivraBlockText(t, zivraBlocked.code), tone: 'warn' };
}

export interface ProtectionBanner {
  title: string;
  detail: string;
  state: 'protected' | 'attention' | 'unavailable';
}

export function protectionBanner(t: TFunction, statuses: ToolStatuses): ProtectionBanner {
  const rules = read(statuses['protection-rules']);
  const stats = read(statuses['protection-stats']);
  const detail = threatsLine(t, stats);
  if (!rules) {
    const title = t(statuses['protection-rules'] ? 'tools.status.unavailable' : 'common.loading');
    return { title, detail, state: 'unavailable' };
  }
  if (!(rules.enrolled && rules.on)) return { title: t('tools.attention'), detail, state: 'attention' };
  return { title: t('tools.protected'), detail, state: 'protected' };
}

function threatsLine(t: TFunction, stats: ProtectionStats | null): string {
  if (!stats) return t('tools.protectionUnknown');
  const date = formatShortDate(stats.since);
  return stats.total > 0 && date ? t('tools.threatsSince', counted(stats.total, { date })) : t('tools.threatsNone');
}
