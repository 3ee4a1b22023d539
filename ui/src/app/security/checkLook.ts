/** The icons, colours and button labels of checks and their results. */
import type { TFunction } from 'i18next';
import type { TextKey } from '../i18n.ts';
import {
  AdvisoryIcon,
  BadgeIcon,
  CheckIcon,
  ComputerIcon,
  DashIcon,
  FingerprintIcon,
  FirewallIcon,
  FolderLockIcon,
  type IconComponent,
  InfoIcon,
  KeyIcon,
  LockIcon,
  MonitorIcon,
  NetworkIcon,
  PackageIcon,
  PcScanIcon,
  ProtectionRulesIcon,
  SecurityIcon,
  ShieldIcon,
  SuccessIcon,
  TransferIcon,
  UpdateIcon,
  WarningIcon,
  WifiIcon,
} from '../kit/icons.ts';
import type { Tone } from '../kit/tones.ts';
import type { CheckId, SecurityCheckAction } from './checks.ts';
import type { SecurityCheckResult } from './report.ts';
import { isPartialPass } from './securityScore.ts';

export const CHECK_ICONS: Record<CheckId, IconComponent> = {
  diskEncryption: FolderLockIcon,
  osVersion: ComputerIcon,
  autoUpdates: UpdateIcon,
  firewall: FirewallIcon,
  lsm: BadgeIcon,
  bootIntegrity: ShieldIcon,
  login: KeyIcon,
  screenLock: LockIcon,
  proxy: TransferIcon,
  wifi: WifiIcon,
  sharing: MonitorIcon,
  biometrics: FingerprintIcon,
  vpn: NetworkIcon,
  realtime: ProtectionRulesIcon,
  definitions: SecurityIcon,
  appUpdate: PackageIcon,
  malwareCheck: PcScanIcon,
};

interface ResultLook {
  tone: Tone;
  Mark: IconComponent;
  glows: boolean;
}

const LOOKS = {
  passed: { tone: 'green', Mark: SuccessIcon, glows: true },
  advisory: { tone: 'cyan', Mark: AdvisoryIcon, glows: true },
  warning: { tone: 'amber', Mark: WarningIcon, glows: true },
  info: { tone: 'soft', Mark: InfoIcon, glows: false },
  unavailable: { tone: 'soft', Mark: DashIcon, glows: false },
} satisfies Record<string, ResultLook>;

export function resultLook(result: SecurityCheckResult | null): ResultLook {
  if (!result) return LOOKS.unavailable;
  if (isPartialPass(result)) return { tone: 'green-soft', Mark: CheckIcon, glows: true };
  return LOOKS[result.status];
}

const TOOL_LABELS: Partial<Record<string, TextKey>> = { 'pc-scan': 'security.detail.openPCScan' };
const PAGE_LABELS: Partial<Record<string, TextKey>> = { network: 'security.detail.openNetwork' };

/** `pending`: there is something to review in PC Scan. */
export function securityActionLabel(t: TFunction, action: SecurityCheckAction, pending = false): string {
  if (action.kind === 'settings') return t('security.detail.openSettings');
  if (action.kind === 'page') return t(PAGE_LABELS[action.page] ?? 'security.detail.openOrvexSettings');
  if (pending && action.tool === 'pc-scan') return t('security.detail.reviewPCScan');
  return t(TOOL_LABELS[action.tool] ?? 'security.detail.openProtection');
}
