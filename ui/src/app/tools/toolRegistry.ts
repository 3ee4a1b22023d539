/** The security tools, in the order of the menu. A tool's screen is loaded when it is first opened. */
import type { TFunction } from 'i18next';
import { type ComponentType, lazy } from 'react';
import type { TextKey } from '../i18n.ts';
import {
  FileEncryptionIcon,
  FileIntegrityIcon,
  FileTransferIcon,
  type IconComponent,
  LinkInspectorIcon,
  NetworkDiagnosticsIcon,
  PasswordVaultIcon,
  PcScanIcon,
  ProtectionRulesIcon,
  RemoteDesktopIcon,
  SecureNotesIcon,
  TlsInspectorIcon,
} from '../kit/icons.ts';
import type { PageKey } from '../routes.ts';
import { ZivraMark } from '../zivra/ZivraMark.tsx';
import type { ToolNeeds } from './toolLocks.ts';

export type ToolId =
  | 'password-vault'
  | 'secure-notes'
  | 'protection-rules'
  | 'pc-scan'
  | 'link-inspector'
  | 'file-transfer'
  | 'zivra'
  | 'rdp'
  | 'file-encryption'
  | 'file-integrity'
  | 'tls-inspector'
  | 'network-diagnostics';

/** What a tool's screen is given; in a window of its own there is nowhere to go back to. */
export interface ToolScreenProps {
  widgetId: ToolId;
  onBack?: () => void;
  onOpenPage?: (page: PageKey) => void;
  onOpenTool?: (toolId: string) => void;
}

export interface ToolRegistryEntry extends ToolNeeds {
  id: ToolId;
  summaryKey: TextKey;
  /** Its screen begins with the kit's tool header; any other screen gets a plain frame in a tool window. */
  ownHeader: boolean;
  /** It can stand in a window of its own. */
  pinnable: boolean;
  /** While it is unlocked, this page opens in place of a tool screen. */
  opensPage?: PageKey;
  Icon: IconComponent;
  Component: ComponentType<ToolScreenProps>;
}

const ToolNotYet = lazy(() => import('./ToolNotYet.tsx'));

const onThisComputer = { ownHeader: true, pinnable: true, Component: ToolNotYet };
const overTheVpn = { requiresAccount: true, requiresConnection: true };

export const toolRegistry: readonly ToolRegistryEntry[] = [
  {
    id: 'password-vault',
    summaryKey: 'tools.summary.password-vault',
    Icon: PasswordVaultIcon,
    ...onThisComputer,
  },
  { id: 'secure-notes', summaryKey: 'tools.summary.secure-notes', Icon: SecureNotesIcon, ...onThisComputer },
  {
    id: 'protection-rules',
    summaryKey: 'tools.summary.protection-rules',
    Icon: ProtectionRulesIcon,
    ...onThisComputer,
  },
  { id: 'pc-scan', summaryKey: 'tools.summary.pc-scan', Icon: PcScanIcon, ...onThisComputer },
  { id: 'link-inspector', summaryKey: 'tools.summary.link-inspector', Icon: LinkInspectorIcon, ...onThisComputer },
  {
    id: 'file-transfer',
    summaryKey: 'tools.summary.file-transfer',
    ...overTheVpn,
    ownHeader: true,
    pinnable: false,
    opensPage: 'files',
    Icon: FileTransferIcon,
    Component: ToolNotYet,
  },
  {
    id: 'zivra',
    summaryKey: 'widgets.registry.zivra.summary',
    requiresAccount: true,
    requiresZivraPolicy: true,
    ownHeader: false,
    pinnable: true,
    Icon: ZivraMark,
    Component: ToolNotYet,
  },
  {
    id: 'rdp',
    summaryKey: 'widgets.registry.rdp.summary',
    ...overTheVpn,
    ownHeader: true,
    pinnable: true,
    Icon: RemoteDesktopIcon,
    Component: ToolNotYet,
  },
  { id: 'file-encryption', summaryKey: 'tools.summary.file-encryption', Icon: FileEncryptionIcon, ...onThisComputer },
  { id: 'file-integrity', summaryKey: 'tools.summary.file-integrity', Icon: FileIntegrityIcon, ...onThisComputer },
  { id: 'tls-inspector', summaryKey: 'tools.summary.tls-inspector', Icon: TlsInspectorIcon, ...onThisComputer },
  {
    id: 'network-diagnostics',
    summaryKey: 'tools.summary.network-diagnostics',
    Icon: NetworkDiagnosticsIcon,
    ...onThisComputer,
  },
];

/** The home page's short list. */
export const QUICK_TOOL_IDS: readonly ToolId[] = [
  'password-vault',
  'secure-notes',
  'protection-rules',
  'pc-scan',
  'rdp',
];

export const findTool = (id: string): ToolRegistryEntry | null => toolRegistry.find((tool) => tool.id === id) ?? null;
export const quickTools = (): ToolRegistryEntry[] => QUICK_TOOL_IDS.map(findTool).filter((tool) => tool !== null);

export const toolDisplayName = (t: TFunction, { id }: ToolRegistryEntry): string => t(`tools.names.${id}`);
export const toolSummary = (t: TFunction, { summaryKey }: ToolRegistryEntry): string => t(summaryKey);
